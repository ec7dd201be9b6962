// What on the page of live view needs the user.

import { resolveLiveViewSettingsV2 } from '../../../../../shared/app/settings';
import { resolveLiveViewPermission } from '../../../../../shared/services/service-options';
import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import type { AttentionTone } from '../../../../kit/settings-pages/section-screen';
import { useAppStore } from '../../../../state/store/app-store';
import { useNow } from '../../../../texts/clocks';
import { useLiveViewStatus, useLiveViewStore } from '../live-view-store';

/**
 * Works out from the live view status, the settings and the service list whether the user should
 * look at the page. The counts of services without control decide whether the prompt is due, and
 * the prompt in turn feeds the tone. A lock time that is null, past or unreadable counts as not
 * locked, since a comparison with NaN is false.
 */
export const isPinLocked = ({ pinLockedUntil }: LiveViewStatus, now: number) =>
  pinLockedUntil !== null && Date.parse(pinLockedUntil) > now;

/** How many services are not under control yet: those that "Allow all" would change, and the locked ones that it skips. */
export function useAllowAllCounts() {
  const services = useAppStore((state) => state.services);
  const protectedIds = useAppStore((state) => state.lock.protectedServices);
  const below = services.filter((service) => resolveLiveViewPermission(service) !== 'control');
  // Without a list of protected services nothing is skipped. With five services below control and
  // two of them protected, skipped is 2 and targets is 3.
  const skipped = below.filter(({ id }) => protectedIds?.includes(id)).length;
  return { targets: below.length - skipped, skipped };
}

export function useLiveViewPermissionsPromptDue(): boolean {
  const status = useLiveViewStatus();
  const isDismissed = useLiveViewStore((state) => state.promptDismissed);
  const wasSeen = useAppStore((state) => resolveLiveViewSettingsV2(state.settings).permissionsPromptSeen);
  const { targets } = useAllowAllCounts();
  // The dismissal in the store covers the time until the saved setting arrives; either one is
  // enough to keep the prompt away.
  if (!status?.available || !status.enabled || isDismissed || wasSeen) return false;
  // A default other than 'off' means the question about new services has been settled, and without
  // targets there would be nothing to allow.
  return status.newServicePermission === 'off' && targets > 0;
}

export function useLiveViewAttention(): AttentionTone | null {
  const status = useLiveViewStatus();
  const now = useNow(60_000);
  const isPromptDue = useLiveViewPermissionsPromptDue();
  if (!status) return null;
  // Danger is tested first, so a PIN lock is not covered up by a running session or a due prompt.
  if (status.disabledReason === 'pin_abuse' || isPinLocked(status, now)) return 'danger';
  return status.sessions.length > 0 || isPromptDue ? 'accent' : null;
}
