// Whether the page of a service can be searched: one answer for the shortcut, the button and the bar itself.

import type { AppState } from '../../state/store/app-state';
import { isServiceLocked } from '../../state/store/selectors';

export function canFindInPage(state: AppState, serviceId: string): boolean {
  const isEnabled = state.services.some(({ id, enabled }) => id === serviceId && enabled);
  const runtime = state.states[serviceId];
  return (
    isEnabled &&
    !isServiceLocked(state, serviceId) &&
    runtime?.status === 'ready' &&
    !runtime.transfer &&
    !runtime.aiBusy
  );
}
