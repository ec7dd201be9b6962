// Decides when a chat list is read. One call always waits in the page for a change; news from elsewhere is followed by
// a read at once.
import type { ChatListWait } from '../../../../shared/assistant/page-operations';
import { INBOX_LIMITS } from '../../../../shared/online/hub-frames';
import type { CancelTimer, Timers } from '../../../base/timing/timers';

export const DEFAULT_INBOX_TIMING = {
  /** How long a call waits in the page: briefly for a while after any news, otherwise longer. */
  fastMs: INBOX_LIMITS.pollFastMs as number,
  fastWindowMs: INBOX_LIMITS.pollFastWindowMs as number,
  slowMs: INBOX_LIMITS.pollSlowMs as number,
  /** The page lets a burst of changes pass before it answers. */
  settleMs: 60,
  minGapMs: 150,
  /** The time that a call has beyond its wait. */
  evalGraceMs: 4_000,
  retryMs: 500,
  /** A reading stands for so long for a list that does not change. */
  freshMs: 15_000,
  errorAfter: 3,
  healthRepeatMs: 300_000,
};
export type InboxTiming = typeof DEFAULT_INBOX_TIMING;

/** "closed": the gate let no call happen. "moved": the list has changed, or the call was ended early. */
export type ReadOutcome = 'closed' | 'failed' | 'moved' | 'quiet';

export type ReadingLoopDeps = {
  /** Never fails. */
  read(wait?: Pick<ChatListWait, 'ms' | 'settleMs'>): Promise<ReadOutcome>;
  timing: InboxTiming;
  timers: Timers;
};

export function createReadingLoop({ read, timing, timers }: ReadingLoopDeps) {
  let isRunning = true;
  let isPolling = false;
  let isKicking = false;
  let isKickWanted = false;
  let fastUntil = 0;
  let cancelPoll: CancelTimer | undefined;

  function hurry() {
    fastUntil = timers.monotonicMs() + timing.fastWindowMs;
  }

  async function poll() {
    if (!isRunning || isPolling) return;
    cancelPoll?.();
    const startedAt = timers.monotonicMs();
    const ms = startedAt < fastUntil ? timing.fastMs : timing.slowMs;
    isPolling = true;
    const outcome = await read({ ms, settleMs: timing.settleMs });
    isPolling = false;
    // A page that cannot watch its list answers at once, and must not be asked in a tight loop.
    const quiet = startedAt + ms - timers.monotonicMs();
    const pauseMs = { closed: timing.slowMs, failed: timing.retryMs, moved: timing.minGapMs, quiet }[outcome];
    if (isRunning) cancelPoll = timers.after(pauseMs, poll);
  }

  async function kick() {
    hurry();
    isKickWanted = true;
    if (isKicking) return;
    isKicking = true;
    await Promise.resolve(); // whoever asked finishes first
    while (isRunning && isKickWanted) {
      isKickWanted = false;
      await read();
    }
    isKicking = false;
    await poll();
  }

  return Object.freeze({
    hurry,
    /** Also starts the loop. */
    kick: () => void kick(),
    stop() {
      isRunning = false;
      cancelPoll?.();
    },
  });
}
