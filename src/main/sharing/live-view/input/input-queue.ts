// Runs a session's steps one after the other. Of the pointer's moves only the newest waits.
import type { CancelTimer, Timers } from '../../../base/timing/timers';

const MOVE_INTERVAL_MS = 8;
const QUEUE_MAX = 256;

export type InputJob = { move?: boolean; run(): unknown };

export class RemoteInputQueue {
  readonly #timers: Timers;
  readonly #onError: (error: unknown) => void;
  readonly #jobs: InputJob[] = [];
  #isRunning = false;
  #isDisposed = false;
  #lastMoveAt = Number.NEGATIVE_INFINITY;
  #cancelWait: CancelTimer | null = null;

  constructor(timers: Timers, onError: (error: unknown) => void) {
    this.#timers = timers;
    this.#onError = onError;
  }

  /** False: refused. */
  push(job: InputJob): boolean {
    if (this.#isDisposed) return false;
    // Only a move at the very end is replaced, so none jumps over a click: move, key, move stay
    // three jobs. Taking it out before the size check lets a newer move into a full queue.
    if (job.move && this.#jobs.at(-1)?.move) this.#jobs.pop();
    if (this.#jobs.length >= QUEUE_MAX) return false;
    this.#jobs.push(job);
    void this.#pump();
    return true;
  }

  /** A job that has begun goes on. */
  clear() {
    this.#jobs.length = 0;
    this.#cancelWait?.();
    this.#cancelWait = null;
  }

  dispose() {
    this.#isDisposed = true;
    this.clear();
  }

  async #pump() {
    const [job] = this.#jobs;
    // While a job runs or a move rests, everything behind it waits too; that keeps the order.
    if (!job || this.#isRunning || this.#cancelWait) return;
    if (job.move && !this.#mayMove()) return;
    // Taken out only once it may run, so a resting move can still be replaced by a newer one.
    this.#jobs.shift();
    this.#isRunning = true;
    try {
      await job.run();
    } catch (error) {
      this.#onError(error);
    }
    this.#isRunning = false;
    void this.#pump();
  }

  #mayMove(): boolean {
    const now = this.#timers.monotonicMs();
    // With the last move at 100 and now at 103, it rests 100 + 8 - 103 = 5 ms. The first move
    // never waits, because it counts from minus infinity.
    const restMs = this.#lastMoveAt + MOVE_INTERVAL_MS - now;
    if (restMs <= 0) {
      this.#lastMoveAt = now;
      return true;
    }
    this.#cancelWait = this.#timers.after(restMs, () => {
      this.#cancelWait = null;
      void this.#pump();
    });
    return false;
  }
}
