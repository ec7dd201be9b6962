// Pictures for the animated switch from one service to the next, and the end of the switch.

import type { KeyboardFocus } from '../focus/keyboard-focus';
import { pollPause } from '../leases/automation-wait';
import type { ViewEntry } from '../service-view';
import { comesOnScreen, isCurrent, livingView, mayBeSeen, type Stage, viewOnScreen, windowDrawn } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { HtmlFullscreen } from './html-fullscreen';
import type { Pictures, TargetPicture } from './pictures';
import type { SwitchHold } from './switch-hold';

const MAX_CAPTURES = 5;
const SWITCH_TARGET_EMPTY_RETRY_MS = 200;

export type SwitchPicturesDeps = {
  application: Pick<ViewsDeps, 'registry' | 'timers' | 'log'>;
  stage: Stage;
  focus: Pick<KeyboardFocus, 'choose'>;
  fullscreen: Pick<HtmlFullscreen, 'htmlFullscreen'>;
  switchHold: Pick<SwitchHold, 'release' | 'switchTargetReady'>;
  pictures: Pick<Pictures, 'ofView' | 'ofHidden'>;
};

export function createSwitchPictures(deps: SwitchPicturesDeps) {
  const { application, stage, focus, switchHold, pictures } = deps;
  const { registry, timers, log } = application;

  /** Nobody would see an animation otherwise. */
  const mayAnimate = () => deps.fullscreen.htmlFullscreen() === null && windowDrawn(stage.window);

  /** The view is about to be shown, and nothing but the animation or an overlay hides it. */
  const isComing = (view: ViewEntry) =>
    mayAnimate() &&
    isCurrent(stage, view) &&
    !view.page.isDestroyed &&
    !view.view.isVisible &&
    comesOnScreen({ ...stage, comingId: null }, view) &&
    !mayBeSeen(stage, view);

  /** A page that has never been shown needs a moment until it has painted something. */
  async function pictureTarget(view: ViewEntry): Promise<string | null> {
    const heldId = stage.heldId;
    const isWanted = () => stage.heldId === heldId && isComing(view);
    const isReady = switchHold.switchTargetReady(view);
    let last: TargetPicture | null = null;
    for (let attempt = 1; isWanted(); attempt++) {
      const taken = await pictures.ofHidden(view);
      if (!isWanted()) return null;
      last = taken ?? last;
      if (taken && !taken.isEmpty) return taken.data;
      if (!isReady) return null;
      if (attempt === MAX_CAPTURES) return last?.data ?? null;
      await pollPause(timers, SWITCH_TARGET_EMPTY_RETRY_MS);
    }
    return null;
  }

  return Object.freeze({
    /** A switch to the service has begun. It gets the keyboard at once, not when the animation is over. */
    noteComing(id: string) {
      if (stage.isAppLocked || !registry.get(id)) return;
      stage.inOneGo(() => {
        stage.change({ comingId: id });
        focus.choose(null);
      });
    },

    /** Of the service that is left. */
    async switchSnapshot(): Promise<string | null> {
      const view = livingView(stage, stage.activeId);
      if (!view || !mayAnimate() || !viewOnScreen(stage, view.id)) return null;
      return pictures.ofView(view, 'plain');
    },

    /** Of the service that comes, while it is still hidden. */
    async switchTargetSnapshot(): Promise<string | null> {
      const view = livingView(stage, stage.activeId);
      if (!view || !isComing(view)) return null;
      const endRealSize = view.view.holdRealSize();
      try {
        return await pictureTarget(view);
      } finally {
        endRealSize();
      }
    },

    switchDone(reason: 'cap' | null = null) {
      if (reason === 'cap' && stage.heldId !== null) {
        const message = 'transisi pindah layanan: batas keras renderer tercapai, view dipasang apa adanya';
        log.warn(message, { id: stage.heldId });
      }
      stage.inOneGo(() => {
        stage.change({ comingId: null }); // also where the switch was given up before it began
        switchHold.release();
      });
    },
  });
}
