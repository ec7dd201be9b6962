// A service's state in words, for its tooltip and for screen readers.
import type { ServiceInstance } from '../../../shared/services/service';
import type { ServicePrivacy } from '../../kit/icons/service-privacy';
import { aiBusyText, serviceStatusLabel } from '../../logic/model/service-status';
import type { Dictionary } from '../../texts/id/dictionary';
import { formatTimeOrDate } from '../../texts/time-format';
import type { Translator } from '../../texts/translator';
import type { ServiceFacts } from './service-facts';

export type TooltipFacts = ServiceFacts & {
  service: Pick<ServiceInstance, 'name' | 'enabled' | 'showBadge'>;
  /** Only while the services of all workspaces are listed together. */
  workspaceName: string | null;
  now: number;
};

function stateText(translator: Translator<Dictionary>, { service, state, status }: TooltipFacts): string {
  const { t } = translator;
  if (service.enabled && state.aiBusy) return aiBusyText(translator, state.aiBusy, service.name);
  if (status === 'hibernated' && state.sleepReason === 'idle') return t('sidebar.autoSlept');
  if (status === 'hibernated' && state.sleepReason === 'memory') return t('sidebar.autoSleptMemory');
  return serviceStatusLabel(translator, status, state);
}

function privacyText({ t }: Translator<Dictionary>, privacy: ServicePrivacy): string {
  const { kind, profileName, profileError, adblock } = privacy;
  const route = kind && t(`sidebar.marker.${kind}`, { name: profileName ?? '' });
  const parts = [
    route && (profileError ? `${route} (${t('sidebar.marker.error')})` : route),
    adblock && t('sidebar.marker.adblock'),
  ];
  return parts.filter(Boolean).join(' · ');
}

/** The first line is always there. */
export function serviceTooltipLines(translator: Translator<Dictionary>, facts: TooltipFacts): string[] {
  const { t, tp, lang } = translator;
  const { service, state, isLocked, privacy, snoozedUntil, call, workspaceName, now } = facts;
  const unread = service.showBadge && state.unread ? Math.max(0, state.unread) : 0;
  const description = [stateText(translator, facts), unread > 0 && tp('sidebar.unread', unread)];
  const lines = [
    description.filter(Boolean).join(' · '),
    call && t(`calls.marker.${call}`),
    isLocked && t('sidebar.serviceLocked'),
    snoozedUntil !== null && t('sidebar.snoozedUntil', { time: formatTimeOrDate(snoozedUntil, now, lang) }),
    privacyText(translator, privacy),
    workspaceName !== null && t('sidebar.inWorkspace', { name: workspaceName }),
  ];
  return lines.filter((line) => typeof line === 'string' && line !== '') as string[];
}
