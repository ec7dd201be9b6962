// The hub has closed its link because the account is not active: asks until it is, then lets the hub connect again.
import { jitter, stepAt } from '../../../base/timing/retry-steps';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { AccountContext } from '../account-context';
import { DEFAULT_ACCOUNT_TIMING as TIMING } from '../account-timing';

export type SuspensionDeps = { fetchMe: (reason: string) => Promise<void>; resumeHub: () => void };

export function createSuspension({ timers, now, random, log, publish }: AccountContext, deps: SuspensionDeps) {
  const { fetchMe, resumeHub } = deps;
  /** The next poll while suspended, the reconnection afterwards. */
  const timer = createTimerSlot(timers);
  let isSuspended = false;
  /** Reconnections in a row that the hub closed again, although the account was said to be active. */
  let streak = 0;
  let lastResumeAt = Number.NEGATIVE_INFINITY;

  function schedulePoll(index: number) {
    timer.set(jitter(stepAt(TIMING.suspendedPollMs, index), random), () => {
      schedulePoll(index + 1);
      void fetchMe('suspended_poll');
    });
  }

  return Object.freeze({
    isSuspended: () => isSuspended,
    noteInactive() {
      streak = now() - lastResumeAt < TIMING.inactiveStableMs ? streak + 1 : 0;
      isSuspended = true;
      log.warn('hub menutup koneksi: akun tidak aktif');
      schedulePoll(0);
      void fetchMe('account_inactive');
      publish();
    },
    noteActive() {
      if (!isSuspended) return;
      isSuspended = false;
      const delayMs =
        streak === 0
          ? Math.round(random() * TIMING.resumeJitterMs)
          : jitter(stepAt(TIMING.inactiveResumeMs, streak - 1), random);
      timer.set(delayMs, () => {
        lastResumeAt = now();
        log.info('akun aktif lagi; hub disambungkan', { attempt: streak + 1 });
        resumeHub();
      });
    },
    reset() {
      timer.cancel();
      isSuspended = false;
      streak = 0;
      lastResumeAt = Number.NEGATIVE_INFINITY;
    },
  });
}
