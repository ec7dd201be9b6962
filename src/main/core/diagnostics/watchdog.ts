// Notices when the core itself stood still: nothing else could run either, and the whole application hung.
import type { Power } from '../../../host/api';
import { TELEMETRY_LIMITS } from '../../../shared/app/telemetry-contract';
import { createEndings } from '../../../shared/base/endings';
import type { Timers } from '../../base/timing/timers';

const SLEEP_SUSPECT_MS = 30 * 60_000; // so long nothing hangs; the computer slept without telling
const { watchdogIntervalMs, hangThresholdMs } = TELEMETRY_LIMITS;

export type WatchdogDeps = {
  timers: Timers;
  power: Pick<Power, 'onSuspended' | 'onResumed'>;
  onHang: (durationMs: number) => void;
};

export function createWatchdog({ timers, power, onHang }: WatchdogDeps) {
  const undo = createEndings();
  let lastTick = 0;
  let isAsleep = false;

  function tick() {
    const now = timers.monotonicMs();
    const lateMs = now - lastTick - watchdogIntervalMs;
    lastTick = now;
    if (!isAsleep && lateMs > hangThresholdMs && lateMs < SLEEP_SUSPECT_MS) onHang(Math.round(lateMs));
  }
  const setAsleep = (isNow: boolean) => () => {
    isAsleep = isNow;
    lastTick = timers.monotonicMs();
  };

  return Object.freeze({
    start() {
      lastTick = timers.monotonicMs();
      undo.add(
        timers.every(watchdogIntervalMs, tick),
        power.onSuspended(setAsleep(true)),
        power.onResumed(setAsleep(false)),
      );
    },
    stop: undo.endAll,
  });
}
