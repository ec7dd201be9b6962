// Tells whether the main window is shown, and whether somebody can really see it: it has the focus, and no lock screen
// lies over it.
import type { Power, Window } from '../../../host/api';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';

const LOCK_RECHECK_MS = 1_000;

export const isWindowShown = (window: Window) => !window.isDestroyed && window.isVisible && !window.isMinimized;

export type WindowAttentionDeps = {
  window: Window;
  power: Pick<Power, 'idleState'>;
  timers: Timers;
  log: Logger;
  onShownChange: (isShown: boolean) => void;
  onSeenChange: (isSeen: boolean) => void;
};

export function createWindowAttention({ window, power, timers, log, ...deps }: WindowAttentionDeps) {
  let isScreenLocked = systemLocked();
  let lockCheckedAt: number | null = null;
  const reported = { shown: false, seen: false };

  function systemLocked(): boolean {
    try {
      return power.idleState(1) === 'locked';
    } catch {
      return false; // the lock screen itself hides the window
    }
  }

  const isSeen = () => isWindowShown(window) && window.isFocused && !isScreenLocked;

  function report(key: keyof typeof reported, value: boolean, tell: (value: boolean) => void) {
    if (reported[key] === value) return;
    reported[key] = value;
    try {
      tell(value);
    } catch (err) {
      log.error('pendengar status jendela gagal', { err });
    }
  }

  function update() {
    report('shown', isWindowShown(window), deps.onShownChange);
    report('seen', isSeen(), deps.onSeenChange);
  }

  /** The system's word that the screen was unlocked can get lost. Whoever types or clicks here has unlocked it. */
  function recheckScreenLock() {
    if (!isScreenLocked) return;
    const now = timers.monotonicMs();
    if (lockCheckedAt !== null && now - lockCheckedAt < LOCK_RECHECK_MS) return;
    lockCheckedAt = now;
    if (systemLocked()) return;
    isScreenLocked = false;
    log.info('layar OS ternyata tidak terkunci (unlock-screen tidak datang); jendela dianggap dilihat lagi');
    update();
  }

  for (const listen of [
    window.onShown,
    window.onHidden,
    window.onMinimized,
    window.onRestored,
    window.onMaximized,
    window.onBlurred,
  ]) {
    listen(update);
  }
  window.onFocused(() => {
    recheckScreenLock();
    update();
  });

  return Object.freeze({
    isSeen,
    setScreenLocked(isLocked: boolean) {
      isScreenLocked = isLocked;
      update();
    },
    noteInput: recheckScreenLock,
  });
}
