// Tells that there may be a new status, at most four times a second. Whoever hears it asks for the status itself.
import { createEvent } from '../../../shared/base/event';
import { TEAM_LIMITS } from '../../../shared/sharing/team-contract';
import type { Logger } from '../../base/logging/log';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';

export type StatusNewsDeps = { isOn: () => boolean; timers: Timers; log: Logger };

export function createStatusNews({ isOn, timers, log }: StatusNewsDeps) {
  const changed = createEvent<void>((err) => log.warn('pendengar status tim melempar error', { err }));
  const pending = createTimerSlot(timers);
  // Makes the first wait negative, so the first `tellSoon` tells at once.
  let lastAt = Number.NEGATIVE_INFINITY;

  // Does not look at the gap itself, but restarts it. Cancelling the waiting timer keeps the same
  // news from being told twice.
  function tellNow() {
    pending.cancel();
    if (!isOn()) return;
    lastAt = timers.monotonicMs();
    changed.emit();
  }

  return Object.freeze({
    on: changed.on,
    tellNow,
    // Calls during a wait melt into the one that is pending. With a gap of 250 ms, a call 100 ms
    // after the last telling waits 150 ms.
    tellSoon() {
      if (!isOn() || pending.isSet()) return;
      const waitMs = lastAt + TEAM_LIMITS.changedEventMinGapMs - timers.monotonicMs();
      if (waitMs <= 0) tellNow();
      else pending.set(waitMs, tellNow);
    },
    stop() {
      pending.cancel();
      changed.clear();
    },
  });
}
