// The named retries of a view. Each has at most one timer; setting it again replaces the old one.
import type { CancelTimer, Timers } from '../../../base/timing/timers';

/** After a failed load, after a crash that was given up, and because the network came back. */
export const RETRY_SLOTS = ['net', 'giveUp', 'now'] as const;
export type RetrySlot = (typeof RETRY_SLOTS)[number];
export type SlotTimers = ReturnType<typeof createSlotTimers>;

export function createSlotTimers(after: Timers['after']) {
  const pending = new Map<RetrySlot, CancelTimer>();

  function cancel(slot: RetrySlot): boolean {
    pending.get(slot)?.();
    return pending.delete(slot);
  }

  return Object.freeze({
    set(slot: RetrySlot, delayMs: number, run: () => void) {
      cancel(slot);
      const cancelTimer = after(delayMs, () => {
        if (pending.get(slot) === cancelTimer) pending.delete(slot);
        run();
      });
      pending.set(slot, cancelTimer);
    },
    cancel,
    cancelAll() {
      for (const slot of RETRY_SLOTS) cancel(slot);
    },
    pending: () => RETRY_SLOTS.filter((slot) => pending.has(slot)),
  });
}
