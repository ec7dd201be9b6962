// Whether a switch from one service to another can be animated, and what it starts with.
import { fellAsleepByItself } from '../../../shared/services/auto-sleep';
import type { ServiceRuntimeState, ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { AppState } from '../../state/store/app-state';
import { canShowServicePage } from '../../state/store/selectors';
import type { OverlayState } from './overlay-coordinator';

export type SwitchFacts = {
  app: AppState;
  isTeamPanelOpen: boolean;
  isPrivacyScreenActive: boolean;
  overlay: Pick<OverlayState, 'open' | 'mode' | 'captured' | 'snapshot'> & {
    /** Whose page the picture shows. */
    owner: string | null;
  };
};

/** "lite" spares a weak graphics card, "reduced" a person who asked for less motion. */
export type SwitchMotion = 'full' | 'lite' | 'reduced';
export type Readiness = 'ready' | 'loading';

export type SwitchPlan = {
  from: string;
  to: string;
  motion: SwitchMotion;
  readiness: Readiness;
  /** The picture that an open menu or dialog already shows in place of the page. */
  overlayPicture: { src: string; isBlurred: boolean } | null;
  /** The last picture of the target. */
  toSrc: string | null;
};

// Services whose page has been up since they were last started: while such a page reloads, it can still be shown.
const shownBefore = new Set<string>();

function countsAsReady({ id, status }: ServiceRuntimeState): boolean {
  if (status === 'ready') shownBefore.add(id);
  else if (status !== 'loading') shownBefore.delete(id);
  return shownBefore.has(id);
}

export function rememberReadiness(states: ServiceRuntimeStates) {
  for (const state of Object.values(states)) countsAsReady(state);
}

/** While the page of such a service loads, it is only being loaded again. */
export const wasShownBefore = (id: string) => shownBefore.has(id);

/** Whether something else than a service covers the content area, so that no service can be switched to. */
export const isSwitchGated = ({ app, isPrivacyScreenActive, isTeamPanelOpen }: SwitchFacts) =>
  app.lock.locked || isPrivacyScreenActive || isTeamPanelOpen;

/** Null for a service whose page cannot be shown. */
export function resolveReadiness({ app }: SwitchFacts, id: string): Readiness | null {
  const state = app.states[id];
  if (state?.status === 'hibernated') {
    const wakesUp = app.settings.services.clickWakes || fellAsleepByItself(state);
    const awake: AppState = { ...app, states: { ...app.states, [id]: { ...state, status: 'idle' } } };
    return wakesUp && canShowServicePage(awake, id) ? 'loading' : null;
  }
  if (!canShowServicePage(app, id)) return null;
  return state && countsAsReady(state) ? 'ready' : 'loading';
}

/** Null when the service is to be opened at once, without an animation. */
export function planSwitch(
  facts: SwitchFacts,
  to: string,
  motion: SwitchMotion,
  lastSnapshot: (id: string) => string | null,
): SwitchPlan | null {
  const { app, overlay } = facts;
  const from = app.activeId;
  if (from === null || from === to || isSwitchGated(facts) || !canShowServicePage(app, from)) return null;
  const readiness = resolveReadiness(facts, to);
  if (readiness === null) return null;

  let overlayPicture: SwitchPlan['overlayPicture'] = null;
  if (overlay.open) {
    if (overlay.snapshot === null || overlay.owner !== from) return null;
    overlayPicture = { src: overlay.snapshot, isBlurred: overlay.mode === 'blur' || overlay.captured === 'blur' };
  }
  const toSrc = readiness === 'ready' ? lastSnapshot(to) : null;
  // Less motion means one short cross-fade between two sharp pictures, or nothing.
  if (motion !== 'full' && (toSrc === null || overlayPicture?.isBlurred)) return null;
  return { from, to, motion, readiness, overlayPicture, toSrc };
}
