// Decides which ringing calls of a service the application must announce itself: those that the page tells nobody of.
import type { CallChange } from '../signals/call-machine';

/** The page's own notification may come a little before or after the ring. */
export const CALLS_OS_NOTIFY_DELAY_MS = 2_000;

export function createRingNotices() {
  let toldByPageAt = Number.NEGATIVE_INFINITY;
  /** By the number of the call; null once nothing more is to be done. */
  const dueAt = new Map<number, number | null>();

  return Object.freeze({
    toldByPage(t: number) {
      toldByPageAt = t;
    },

    follow(changes: readonly CallChange[], t: number, isNotificationRinging: boolean) {
      for (const { call, state } of changes) {
        if (state === 'removed') dueAt.delete(call);
        if (state !== 'ringing' || dueAt.has(call)) continue;
        const isTold = isNotificationRinging || t - toldByPageAt <= CALLS_OS_NOTIFY_DELAY_MS;
        dueAt.set(call, isTold ? null : t + CALLS_OS_NOTIFY_DELAY_MS);
      }
    },

    nextAt(): number {
      return Math.min(...[...dueAt.values()].map((at) => at ?? Number.POSITIVE_INFINITY));
    },

    /** The numbers of the calls whose time has come; each is named once. */
    takeDue(t: number): number[] {
      const due = [...dueAt].filter(([, at]) => at !== null && at <= t);
      for (const [call] of due) dueAt.set(call, null);
      return due.flatMap(([call, at]) => (toldByPageAt < at! - CALLS_OS_NOTIFY_DELAY_MS ? call : []));
    },
  });
}
