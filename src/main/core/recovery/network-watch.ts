// Tells when the network is back, and keeps those who try again then from doing it too often.
import type { App } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/event';
import type { Timers } from '../../timing/timers';

export function followNetworkReturn(
  app: Pick<App, 'isOnline'>,
  { every }: Pick<Timers, 'every'>,
  periodMs: number,
  onReturn: () => void,
): Unsubscribe {
  let wasOnline = app.isOnline;
  return every(periodMs, () => {
    const isOnline = app.isOnline;
    const isBack = isOnline && !wasOnline;
    wasOnline = isOnline;
    if (isBack) onReturn();
  });
}

/** Runs at once, then at most once in each gap; triggers inside a gap become one run at its end. */
export function createTriggerCoalescer({ now, after }: Pick<Timers, 'now' | 'after'>, gapMs: number, run: () => void) {
  let lastRunAt = Number.NEGATIVE_INFINITY;
  let isWaiting = false;

  function runNow() {
    isWaiting = false;
    lastRunAt = now();
    run();
  }
  return () => {
    if (isWaiting) return;
    const waitMs = lastRunAt + gapMs - now();
    if (waitMs <= 0) return runNow();
    isWaiting = true;
    after(waitMs, runNow);
  };
}
