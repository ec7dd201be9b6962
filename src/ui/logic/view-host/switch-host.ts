// What the switch engine sees of the rest of the page and of the core.

import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { UiBridge } from '../../../shared/bridge/ui-bridge';
import { isTeamPanelOpen, teamStatusResource } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { setActiveOptimistic } from '../../state/store/services';
import { reportFailure } from '../actions/attempt';
import { lastInputModality } from '../keyboard/input-modality';
import { prefersReducedMotion } from '../theme/use-theme';
import { getOverlayCoordinator, snapshotOwner, snapshots, useOverlayState } from './overlay';
import type { SnapshotCache } from './snapshot-cache';
import type { SwitchFacts, SwitchMotion } from './switch-plan';

export type SwitchHost = {
  facts: () => SwitchFacts;
  /** Tells of every change of the facts. */
  subscribe: (listener: () => void) => Unsubscribe;
  motion: () => SwitchMotion;
  modality: () => 'keyboard' | 'pointer' | null;
  snapshots: SnapshotCache;
  /** A picture of the page that is shown. */
  snapshot: () => Promise<string | null>;
  /** A picture of the page that the core holds back; null while it has painted nothing. */
  targetSnapshot: () => Promise<string | null>;
  decode: (picture: string) => Promise<void>;
  /** Settles once the page's last change is on screen. */
  painted: () => Promise<void>;
  /** Opens the service in the core, which holds its page back until `done`. */
  activate: (id: string) => Promise<unknown>;
  done: (reason?: 'cap') => void;
  /** Opens the service at once. */
  instant: (id: string) => Promise<void>;
  /** The person goes there, though its page is still to come. */
  setActive: (id: string) => void;
  revert: () => void;
  failed: (error: unknown) => void;
  reveal: () => void;
  dropPlain: () => void;
};

export type SwitchHostDeps = {
  api: Pick<UiBridge, 'invoke' | 'send'>;
  /** Opens a service without an animation. */
  instant: (id: string) => Promise<void>;
  /** Shows the workspace of the active service. */
  reveal: () => void;
  /** Whoever starts the privacy screen also has a running switch cancelled. */
  isPrivacyScreenActive: () => boolean;
};

const nextFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()));

export function createSwitchHost({ api, instant, reveal, isPrivacyScreenActive }: SwitchHostDeps): SwitchHost {
  const pictureFrom = async (channel: 'view:switchSnapshot' | 'view:switchTargetSnapshot') => {
    const answer = await api.invoke(channel).catch(() => null);
    return typeof answer?.snapshot === 'string' ? answer.snapshot : null;
  };
  const revert = () => setActiveOptimistic(useAppStore.getState().activeBase);

  return {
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
    snapshots,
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
  };
}
