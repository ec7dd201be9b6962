// Decides whether a notification of a service is shown, and how much of it.
import { isDndActive } from '../../../shared/app/quiet-hours';
import type { Settings } from '../../../shared/app/settings';
import type { ServiceInstance } from '../../../shared/services/service';
import { isSnoozed } from '../../../shared/services/snoozed';

export type NotifyingService = Pick<ServiceInstance, 'enabled' | 'muted' | 'snoozeUntil' | 'notificationPreview'>;

export type ShowFacts = {
  settings: Pick<Settings, 'notifications' | 'doNotDisturb'>;
  service: NotifyingService;
  at: Date;
  isWorkspaceMuted: boolean;
  /** The user is looking at the service. */
  isInView: boolean;
};
export type ShowVerdict =
  'show' | 'switched_off' | 'service_disabled' | 'muted' | 'workspace_muted' | 'snoozed' | 'do_not_disturb' | 'in_view';

export function decideNative({ settings, service, at, isWorkspaceMuted, isInView }: ShowFacts): ShowVerdict {
  if (!settings.notifications.enabled) return 'switched_off';
  if (!service.enabled) return 'service_disabled';
  if (service.muted) return 'muted';
  if (isWorkspaceMuted) return 'workspace_muted';
  if (isSnoozed(service, at.getTime())) return 'snoozed';
  if (isDndActive(settings.doNotDisturb, at)) return 'do_not_disturb';
  return isInView ? 'in_view' : 'show';
}

/** May the notification show its text? */
export function effectivePreview(
  settings: Pick<Settings, 'notifications'>,
  { notificationPreview }: Pick<NotifyingService, 'notificationPreview'>,
  isContentHidden: boolean,
): boolean {
  if (isContentHidden) return false;
  if (notificationPreview === 'show' || notificationPreview === 'hide') return notificationPreview === 'show';
  return settings.notifications.showPreview;
}

/** What the privacy screen does with notifications; null while it is off. */
export type PrivacyMode = 'hold' | 'generic' | null;
/** What the lock of a service does with its notifications; null while it is open. */
export type LockNotice = 'muted' | 'hidden' | null;
export type GateVerdict = 'drop' | 'hold' | 'generic' | 'hidden' | 'open';

export function gateNotice(privacy: PrivacyMode, lock: LockNotice): GateVerdict {
  if (lock === 'muted') return 'drop';
  return privacy ?? lock ?? 'open';
}
