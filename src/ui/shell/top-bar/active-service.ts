// What the top bar's buttons do with the service that is shown, and the state that it marks there.

import type { BadgeTone } from '../../kit/icons/status-badge';
import { type ServiceActionChannel, serviceAction, updateService } from '../../logic/actions/services';
import { openServiceSettings } from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { selectActiveService } from '../../state/store/selectors';

const activeService = () => selectActiveService(useAppStore.getState());

const forActive = (channel: ServiceActionChannel) => async () => {
  const service = activeService();
  if (service) await serviceAction(channel, service.id);
};
export const goBackActive = forActive('services:goBack');
export const goForwardActive = forActive('services:goForward');
export const reloadActive = forActive('services:reload');
export const goHomeActive = forActive('services:goHome');

export async function toggleMuteActive() {
  const service = activeService();
  if (service) await updateService(service.id, { muted: !service.muted });
}

export function openActiveServiceSettings() {
  const service = activeService();
  if (service) openServiceSettings(service.id);
}

/** The states that are marked with a pill; all others need none. */
export const TOPBAR_STATUS_STYLES = {
  hibernated: 'neutral',
  error: 'danger',
  disabled: 'neutral',
  'signed-out': 'warning',
  transfer: 'info',
  'service-locked': 'neutral',
} as const satisfies Record<string, BadgeTone>;
export type TopBarStatus = keyof typeof TOPBAR_STATUS_STYLES;

/** A locked service tells nothing else about itself, unless it is not here at all. */
export function topBarStatusKey(status: string, isServiceLocked: boolean): TopBarStatus | null {
  const shown = isServiceLocked && status !== 'disabled' && status !== 'transfer' ? 'service-locked' : status;
  return Object.hasOwn(TOPBAR_STATUS_STYLES, shown) ? (shown as TopBarStatus) : null;
}
