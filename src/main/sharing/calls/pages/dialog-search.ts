// Looks again and again for the dialog of an incoming call, as long as its owner has reason to.
import type { CallDialog } from '../../../../shared/sharing/call-dialog';

export const CALLS_POLL_MS = 1_000;
export const PROBE_FAILURES_TO_CLEAR = 3;
const NO_DIALOG: CallDialog = { ringing: false, kind: null, caller: null };

/** `find` answers null when the page tells nothing. One such answer is no news; after some in a row the dialog is gone. */
export function createDialogSearch(find: () => Promise<CallDialog | null>) {
  let isRunning = false;
  let failures = 0;
  let dueAt = Number.NEGATIVE_INFINITY;

  return Object.freeze({
    /** Null while the page is being searched. */
    nextAt: () => (isRunning ? null : dueAt),

    async look(t: number): Promise<CallDialog | null> {
      isRunning = true;
      dueAt = t + CALLS_POLL_MS;
      const found = await find().catch(() => null);
      isRunning = false;
      failures = found ? 0 : failures + 1;
      return found ?? (failures >= PROBE_FAILURES_TO_CLEAR ? NO_DIALOG : null);
    },
  });
}
