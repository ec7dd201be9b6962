// Holds back a title count's drop to zero: many sites blink their count on and off to draw attention.
import { clampUnread } from '../../../shared/services/title-unread';

export const TITLE_UNREAD_SETTLE_MS = 3_000;

export type TitleUnreadStabilizer = ReturnType<typeof createTitleUnreadStabilizer>;

/** Times are milliseconds of one clock, the caller's. An answer of null means: keep showing the previous count. */
export function createTitleUnreadStabilizer({ initial = 0, settleMs = TITLE_UNREAD_SETTLE_MS } = {}) {
  let shown = clampUnread(initial);
  /** When the zeros began, while a count above zero is still shown. */
  let zeroSince: number | null = null;

  function showZero(): 0 {
    shown = 0;
    zeroSince = null;
    return 0;
  }

  function settle(now: number): 0 | null {
    if (zeroSince === null) return null;
    zeroSince = Math.min(zeroSince, now); // the caller's clock may have been set back
    return now - zeroSince >= settleMs ? showZero() : null;
  }

  return Object.freeze({
    next(count: number, now: number): number | null {
      const read = clampUnread(count);
      if (read > 0) {
        shown = read;
        zeroSince = null;
        return read;
      }
      if (shown === 0) return 0;
      zeroSince ??= now;
      return settle(now);
    },
    settle,
    /** When `settle` will show the zero. */
    dueAt: () => (zeroSince === null ? null : zeroSince + settleMs),
    /** Shows a pending zero without waiting. */
    flush: () => (zeroSince === null ? null : showZero()),
    /** Forgets a pending zero. */
    reset() {
      zeroSince = null;
    },
  });
}
