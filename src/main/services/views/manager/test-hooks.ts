// Lets end-to-end tests bring about in a moment what otherwise takes minutes.
import type { MemorySample } from '../sleep/memory-pressure';
import type { SleepAttempts } from '../sleep/sleep-attempts';
import { livingView, type Stage } from '../stage';
import type { HangVerdict, HangWatchdog } from '../watchdog/hang-watchdog';

export type TestHooksDeps = {
  stage: Stage;
  watchdog: Pick<HangWatchdog, 'watchdogRound'>;
  sleepAttempts: Pick<SleepAttempts, 'ageBlock'>;
  sweep: () => void;
  setMemory: (sample: MemorySample | null) => void;
};

export function createTestHooks({ stage, watchdog, sleepAttempts, sweep, setMemory }: TestHooksDeps) {
  const older = (at: number | null, ms: number) => (at === null ? null : at - ms);

  return Object.freeze({
    setMemory,
    sweep,
    /** As if nobody had used the service for so much longer. */
    age(id: string, ms: number) {
      const view = livingView(stage, id);
      if (!view) return;
      view.lastUse.age(ms);
      view.input.gestureAt = older(view.input.gestureAt, ms);
      view.input.localAt = older(view.input.localAt, ms);
      sleepAttempts.ageBlock(view, ms);
    },
    async watchdogCheck(id: string, timeoutMs?: number): Promise<HangVerdict> {
      const view = livingView(stage, id);
      return view ? watchdog.watchdogRound(view, timeoutMs) : 'skip';
    },
  });
}
