// What the main window's page may know of a service that is locked: not where it is, nor what its page is called.
import type { ServiceRuntimeState, ServiceRuntimeStates } from '../../../shared/services/runtime-state';

export type IsServiceLocked = (id: string) => boolean;

/** A lock that cannot be read is closed. */
export const failClosed =
  (isServiceLocked: IsServiceLocked): IsServiceLocked =>
  (id) => {
    try {
      return isServiceLocked(id);
    } catch {
      return true;
    }
  };

const NOTHING = { url: null, title: null, offHost: null, heldBack: null, popupHost: null };
const tells = ({ url, title, offHost, heldBack, popupHost }: ServiceRuntimeState) =>
  Boolean(url ?? title ?? offHost ?? heldBack ?? popupHost);

/** Answers the same record when there is nothing to hide. */
export function statesForUi(states: ServiceRuntimeStates, isLocked: IsServiceLocked): ServiceRuntimeStates {
  const hidden = Object.values(states).filter((state) => tells(state) && isLocked(state.id));
  if (hidden.length === 0) return states;
  const masked = hidden.map((state) => [state.id, { ...state, ...NOTHING }]);
  return { ...states, ...Object.fromEntries(masked) };
}
