// What a click on a service will need begins while the pointer rests on its tile: the picture of the page that is left,
// and the waking of a service that was put to sleep automatically.
import { type PointerEvent, useEffect, useRef } from 'react';
import { fellAsleepByItself } from '../../../shared/services/auto-sleep';
import { prefetchSwitchSnapshot } from '../../logic/view-host/overlay';
import { getBridge } from '../../state/bridge/bridge';
import { isTeamPanelOpen } from '../../state/live-resources/team-status';
import type { AppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { isServiceLocked, isServiceViewShowing } from '../../state/store/selectors';

const REST_MS = 150;

/** Only what the user did not put to sleep on purpose. */
export function isWorthPrewarming(app: AppState, id: string): boolean {
  if (app.lock.locked || app.activeId === id || isServiceLocked(app, id)) return false;
  const service = app.services.find((known) => known.id === id);
  const state = app.states[id];
  if (!service?.enabled || state?.status !== 'hibernated' || state.transfer || state.aiBusy) return false;
  return fellAsleepByItself(state);
}

function prewarm(id: string) {
  if (isTeamPanelOpen() || !isWorthPrewarming(useAppStore.getState(), id)) return;
  getBridge()
    .invoke('services:prewarm', id)
    .catch(() => {}); // the click wakes it all the same
}

/** The handlers for the service's tile. */
export function usePrewarmOnHover(id: string) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const cancel = () => clearTimeout(timer.current);
  useEffect(() => cancel, []);

  return {
    onPointerEnter({ pointerType }: PointerEvent) {
      if (pointerType === 'touch') return;
      cancel();
      if (isServiceViewShowing()) prefetchSwitchSnapshot();
      timer.current = setTimeout(() => prewarm(id), REST_MS);
    },
    onPointerLeave: cancel,
  };
}
