// What the switch engine sees of the rest of the page and of the core.

import { createEndings } from '../../../shared/base/endings';
import type { UiBridge } from '../../../shared/bridge/ui-bridge';
import { isTeamPanelOpen, teamStatusResource } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { setActiveOptimistic } from '../../state/store/services';
import { reportFailure } from '../actions/attempt';
import { lastInputModality } from '../keyboard/input-modality';
import { prefersReducedMotion } from '../theme/use-theme';
import { getOverlayCoordinator, snapshotOwner, snapshots, useOverlayState } from './overlay';
import type { SwitchHost } from './switch-engine';
import { SWITCH_TIMING } from './switch-view';

export type SwitchHostDeps = {
  api: Pick<UiBridge, 'invoke' | 'send'>;
  /** Opens a service without an animation. */
  instant: (id: string) => Promise<void>;
  /** Shows the workspace of the active service. */
  reveal: () => void;
  /** Whoever starts the privacy screen also has a running switch cancelled. */
  isPrivacyScreenActive?: () => boolean;
};

const nextFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()));

export function createSwitchHost({
  api,
  instant,
  reveal,
  isPrivacyScreenActive = () => false,
}: SwitchHostDeps): SwitchHost {
  const pictureFrom = async (channel: 'view:switchSnapshot' | 'view:switchTargetSnapshot') => {
    const answer = await api.invoke(channel).catch(() => null);
    return typeof answer?.snapshot === 'string' ? answer.snapshot : null;
  };
  const revert = () => setActiveOptimistic(useAppStore.getState().activeBase);

  return {
    timing: SWITCH_TIMING,
    facts: () => ({
      app: useAppStore.getState(),
      isTeamPanelOpen: isTeamPanelOpen(),
      isPrivacyScreenActive: isPrivacyScreenActive(),
      overlay: { ...useOverlayState.getState(), owner: snapshotOwner() },
    }),
    subscribe(listener) {
      const ends = createEndings(
        [useAppStore, teamStatusResource.store, useOverlayState].map((store) => store.subscribe(listener)),
      );
      return ends.endAll;
    },
    motion() {
      if (prefersReducedMotion()) return 'reduced';
      return useAppStore.getState().appInfo.effectsLite ? 'lite' : 'full';
    },
    modality: lastInputModality,
    lastSnapshot: snapshots.get,
    snapshotToken: snapshots.token,
    remember: snapshots.remember,
    forget: snapshots.forget,
    snapshot: () => pictureFrom('view:switchSnapshot'),
    targetSnapshot: () => pictureFrom('view:switchTargetSnapshot'),
    decode(picture) {
      const image = new Image();
      image.src = picture;
      return image.decode();
    },
    async painted() {
      await nextFrame(); // runs before the frame with the change is painted
      await nextFrame();
    },
    activate: (id) => api.invoke('services:activate', id, { transition: true }),
    done: (reason) => void api.invoke('view:switchDone', ...(reason ? [reason] : [])).catch(() => {}),
    instant,
    setActive(id) {
      api.send('view:coming', id); // it has the keyboard from now on
      setActiveOptimistic(id);
    },
    revert,
    failed(error) {
      revert();
      reportFailure('toast.activateFailed', error);
    },
    reveal,
    dropPlain: () => getOverlayCoordinator().dropPlain(),
    now: () => performance.now(),
    setTimer: (run, ms) => setTimeout(run, ms),
    clearTimer: (timer) => clearTimeout(timer),
  };
}
