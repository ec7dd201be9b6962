// An account that the server turned away because of the primary one rests for a while, each time for longer.
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';

const MINUTE = 60_000;
const MIN_HOLD_MS = MINUTE;
const MAX_HOLD_MS = 15 * MINUTE;
/** A refusal sooner than this after the last rest counts as repeated. */
const STREAK_MS = 10 * MINUTE;

export function createSlotHold(timers: Timers, onChange: () => void) {
  const release = createTimerSlot(timers);
  let streak = 0;
  let releasedAtMs = Number.NEGATIVE_INFINITY;

  return Object.freeze({
    isHeld: release.isSet,
    /** Answers for how long; null when it rests already. */
    begin(): number | null {
      if (release.isSet()) return null;
      streak = timers.monotonicMs() - releasedAtMs < STREAK_MS ? streak + 1 : 1;
      const lengthMs = Math.min(MIN_HOLD_MS * 2 ** (streak - 1), MAX_HOLD_MS);
      release.set(lengthMs, () => {
        releasedAtMs = timers.monotonicMs();
        onChange();
      });
      onChange();
      return lengthMs;
    },
    end: release.cancel,
  });
}
