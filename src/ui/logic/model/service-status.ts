// What a service is doing, as one word. The sidebar, the bars, the home screen and the panels all speak of it this way.
import type { PageAutomation, ServiceRuntimeState } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { teamMemberName } from '../../state/live-resources/team-status';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';

export type ServiceStatusKey =
  'disabled' | 'transfer' | 'error' | 'hibernated' | 'loading' | 'signed-out' | 'muted' | 'ok';

type StatusFacts = Partial<Pick<ServiceRuntimeState, 'status' | 'loggedIn' | 'error' | 'transfer'>>;

/** The first that applies; a service that has not reported anything yet is fine. */
export function serviceStatusKey(
  { enabled, muted }: Pick<ServiceInstance, 'enabled' | 'muted'>,
  { status, loggedIn, error, transfer }: StatusFacts = {},
): ServiceStatusKey {
  if (!enabled) return 'disabled';
  if (transfer) return 'transfer';
  if (status === 'error') return 'error';
  if (status === 'hibernated') return 'hibernated';
  if (error?.kind === 'unresponsive') return 'error'; // the page is still there
  if (status === 'loading') return 'loading';
  if (loggedIn === false) return 'signed-out';
  return muted ? 'muted' : 'ok';
}

const ERROR_LABELS = {
  proxy: 'status.proxyError',
  system_proxy: 'status.proxyError',
  unresponsive: 'sidebar.unresponsive',
} as const;

export function serviceStatusLabel(
  { t }: Translator<Dictionary>,
  key: ServiceStatusKey,
  { status, error, transfer }: StatusFacts = {},
): string {
  switch (key) {
    case 'transfer':
      return t(transfer?.mode === 'copy' ? 'status.transferCopy' : 'status.transferMove');
    case 'error':
      return t(ERROR_LABELS[error?.kind as keyof typeof ERROR_LABELS] ?? 'status.error');
    case 'signed-out':
      return t('status.notLoggedIn');
    case 'muted':
      return t('sidebar.muted');
    case 'ok':
      return t(status === 'idle' ? 'status.idle' : 'status.ready');
    default:
      return t(`status.${key}`);
  }
}

type BusyFacts = Omit<PageAutomation, 'since'>;
const AI_ACTIONS: Readonly<Record<string, 'send' | 'read'>> = { 'message.send': 'send', 'conversation.read': 'read' };

/** While a command of the assistant, or of somebody at the dashboard, holds the page of the service. */
export function aiBusyText({ t }: Translator<Dictionary>, automation: BusyFacts, name: string): string {
  const { type, origin, actorId } = automation;
  const action = t(`content.aiBusyAction.${AI_ACTIONS[type] ?? 'other'}`);
  if (origin !== 'web') return t('content.aiBusy', { action, name });
  const who = actorId ? teamMemberName(actorId) : null;
  return who ? t('content.memberBusy', { who, action, name }) : t('content.webBusy', { action, name });
}
