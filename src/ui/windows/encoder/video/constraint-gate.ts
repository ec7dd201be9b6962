// Lets a capture change its size twice a second at most, and only to the newest wish.
import type { CaptureTarget } from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_V2 } from '../../../../shared/sharing/live-view-limits';
import type { CancelTimer, PageTimers } from '../environment';

export const isSameBox = (one: CaptureTarget | null, other: CaptureTarget | null) =>
  one !== null && one.w === other?.w && one.h === other.h && one.fps === other.fps;

/** `apply` answers whether the box is on the track. */
export function createConstraintGate(apply: (box: CaptureTarget) => Promise<boolean>, timers: PageTimers) {
  let desired: CaptureTarget | null = null;
  let applied: CaptureTarget | null = null;
  let cancelRetry: CancelTimer | null = null;
  let isBusy = false;
  let startedAt = -Infinity;
  let generation = 0;

  async function pump() {
    if (isBusy || cancelRetry) return;
    if (isSameBox(desired, applied)) desired = null;
    const box = desired;
    if (!box) return;
    const waitMs = startedAt + LIVE_VIEW_V2.applyConstraintsMinMs - timers.monotonicMs();
    if (waitMs > 0) {
      cancelRetry = timers.after(waitMs, () => {
        cancelRetry = null;
        pump();
      });
      return;
    }
    const run = generation;
    desired = null;
    isBusy = true;
    startedAt = timers.monotonicMs();
    if ((await apply(box)) && run === generation) applied = box;
    isBusy = false;
    pump();
  }

  return Object.freeze({
    request(box: CaptureTarget) {
      desired = box;
      pump();
    },
    /** What is on the track now, by other means. It wins over a change that is under way. */
    settled(box: CaptureTarget | null) {
      generation++;
      applied = box;
      if (isSameBox(desired, box)) desired = null;
    },
    pending: () => isBusy || desired !== null,
    dispose() {
      desired = null;
      cancelRetry?.();
    },
  });
}
