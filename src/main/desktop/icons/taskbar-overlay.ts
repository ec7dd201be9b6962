// The one small picture on the window's taskbar button (Windows). While a screen is shared it says so; else it tells
// what is unread.
import type { Image, Images, Window } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Lang } from '../../../shared/base/language';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import type { Timers } from '../../base/timing/timers';
import { drawOverlayDot, SCREEN_SHARE_RED } from './pixel-painter';

// The taskbar loses the picture when it draws the button anew, at moments that it tells nobody.
const OVERLAY_REASSERT_MS = [0, 400, 2_000];
const OVERLAY_REASSERT_INTERVAL_MS = 60_000;

export type TaskbarOverlayDeps = {
  platform: string;
  images: Pick<Images, 'fromPixels'>;
  lang: () => Lang;
  timers: Timers;
  log: Logger;
};
export type TaskbarOverlay = ReturnType<typeof createTaskbarOverlay>;

export function createTaskbarOverlay({ platform, images, lang, timers, log }: TaskbarOverlayDeps) {
  // Null until `follow` is called on Windows. Until then the other methods only store what they
  // are told, and `apply` does nothing.
  let window: Window | null = null;
  let isSharing = false;
  let unread: { image: Image | null; description: string } = { image: null, description: '' };
  // Drawn when a screen is first shared, then kept for later shares.
  let shareMark: Image | null = null;

  function apply() {
    if (!window || window.isDestroyed) return;
    // A failure is logged and goes no further, so neither a caller nor a timer is interrupted; a
    // later call can try again.
    try {
      if (isSharing) {
        shareMark ??= images.fromPixels([drawOverlayDot(SCREEN_SHARE_RED)]);
        window.setTaskbarOverlay(shareMark, t(lang(), 'taskbar.screenShare'));
      } else {
        window.setTaskbarOverlay(unread.image, unread.description);
      }
    } catch (err) {
      log.warn('ikon tumpang taskbar gagal diperbarui', { err });
    }
  }

  // Skips the work when there is no picture to restore. Removing one must go through `apply`
  // itself, which passes the null image on.
  function applyAgain() {
    if (isSharing || unread.image) apply();
  }

  return Object.freeze({
    follow(next: Window) {
      if (platform !== 'win32') return;
      window = next;
      const afterShow = createEndings();
      const ends = createEndings([
        next.onShown(() => {
          // Showing the window again starts the delays of 0, 400 and 2,000 ms anew, and ending the
          // earlier ones first keeps them from piling up.
          afterShow.endAll();
          afterShow.add(...OVERLAY_REASSERT_MS.map((delayMs) => timers.after(delayMs, applyAgain)));
        }),
        next.onFocused(applyAgain),
        timers.every(OVERLAY_REASSERT_INTERVAL_MS, applyAgain),
      ]);
      // Both sets must end here, or the repeating timer would outlive the window.
      next.onClosed(() => {
        afterShow.endAll();
        ends.endAll();
      });
      // Shows what was set before the window was there.
      applyAgain();
    },
    showUnread(image: Image | null, description: string) {
      unread = { image, description };
      // During a share the new state is only stored. `setScreenShare(false)` then draws the latest
      // one, not the one from before the share.
      if (!isSharing) apply();
    },
    setScreenShare(isActive: boolean) {
      if (isSharing === isActive) return;
      isSharing = isActive;
      apply();
    },
  });
}
