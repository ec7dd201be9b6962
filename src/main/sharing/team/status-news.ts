// Tells of a new status, at most four times a second, and never of one that says the same.
import { createEvent } from '../../../shared/base/event';
import { TEAM_LIMITS } from '../../../shared/sharing/team-contract';
import type { Logger } from '../../base/logging/log';
import { createTimerSlot } from '../../base/timing/timer-slot';
import type { Timers } from '../../base/timing/timers';

export type StatusNewsDeps<Status> = { read: () => Status; isOn: () => boolean; timers: Timers; log: Logger };

export function createStatusNews<Status>({ read, isOn, timers, log }: StatusNewsDeps<Status>) {
  const changed = createEvent<Status>((err) => log.warn('pendengar status tim melempar error', { err }));
  const pending = createTimerSlot(timers);
  let lastSaid = '';
  let lastAt = Number.NEGATIVE_INFINITY;

  function tellNow() {
    pending.cancel();
    if (!isOn()) return;
    lastAt = timers.monotonicMs();
    const status = read();
    const text = JSON.stringify(status);
    if (text === lastSaid) return;
    lastSaid = text;
    changed.emit(status);
  }

  return Object.freeze({
    on: changed.on,
    tellNow,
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
