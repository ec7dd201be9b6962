// Which commands a type of service can answer, in the words that the hub knows.
import { COMMAND_TYPES, type CommandType } from '../../../../shared/assistant/command-types';
import type { Logger } from '../../../base/logging/log';

export type CapabilitySource = { capabilities(serviceType: string): readonly string[] };

export const isCommandType = (type: string): type is CommandType => COMMAND_TYPES.some((known) => known === type);

export function safeCapabilities(
  executor: CapabilitySource,
  serviceType: string,
  log: Pick<Logger, 'warn'>,
): CommandType[] {
  try {
    return [...new Set(executor.capabilities(serviceType).filter(isCommandType))];
  } catch (err) {
    log.warn('executor.capabilities melempar error', { serviceType, err });
    return [];
  }
}
