// Which types of service can be automated, and what each can therefore be asked.
import { COMMAND_TYPES, type CommandType } from '../../../../shared/assistant/command-types';
import { getDefinition } from '../../../services/catalog/catalog';
import type { ServiceAdapter } from '../../automation/adapter';
import type { AdapterTable } from './executor-deps';

/** These are answered from what the application knows anyway. */
const BASIC: readonly CommandType[] = ['unread.list', 'service.list'];

export const DEFAULT_ADAPTERS: AdapterTable = new Map<string, () => Promise<ServiceAdapter>>([
  ['whatsapp', async () => (await import('../../automation/whatsapp/adapter')).whatsappAdapter],
  ['telegram', async () => (await import('../../automation/telegram/adapter')).telegramAdapter],
]);

export function capabilitiesOf(serviceType: string, adapters: AdapterTable): CommandType[] {
  const listed: readonly string[] = getDefinition(serviceType)?.capabilities ?? [];
  return COMMAND_TYPES.filter((type) => listed.includes(type) && (BASIC.includes(type) || adapters.has(serviceType)));
}
