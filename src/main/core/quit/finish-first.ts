// Some work must not stop halfway, such as a wipe: whoever quits meanwhile has it finished first.
import { withTimeLimit } from '../../base/timing/time-limit';
import type { Timers } from '../../base/timing/timers';
import type { QuitGate } from './quit-gate';

/** Work that hangs keeps nobody for ever. */
const LIMIT_MS = 30_000;

export type FinishFirst = <Result>(work: () => Promise<Result>) => Promise<Result>;

export function createFinishFirst(gate: Pick<QuitGate, 'addQuestion'>, timers: Timers): FinishFirst {
  const running = new Set<Promise<unknown>>();
  gate.addQuestion({
    isNeeded: () => running.size > 0,
    async ask() {
      await withTimeLimit<unknown>(timers, LIMIT_MS, Promise.allSettled(running), () => {});
      return true;
    },
  });
  return async (work) => {
    const result = work();
    running.add(result);
    try {
      return await result;
    } finally {
      running.delete(result);
    }
  };
}
