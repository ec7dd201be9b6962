// Which services fall asleep by themselves: those not used for long, and one more while memory is short.
import {
  autoSleepAfterMs,
  type SleepConfig,
  type SleepHabit,
  sleepsByItself,
} from '../../../../shared/services/auto-sleep';

const MINUTE_MS = 60_000;
const MAX_SWEEP_MS = 30_000;
const MIN_SWEEP_MS = 250;
const MEMORY_MIN_IDLE_MS = 10 * MINUTE_MS;

export type SleepCandidate = SleepHabit & {
  id: string;
  lastActivityAt: number;
  isActive: boolean;
  /** Automation, a remote viewer or a feature needs it awake. */
  isHeld: boolean;
  isAudible: boolean;
  /** A popup is open, a document is loading, or sleep was just tried or refused. */
  isBusy: boolean;
  lastInputAt: number | null;
  /** Awake at least until then. */
  notBefore: number | null;
};

const maySleep = (candidate: SleepCandidate) =>
  !(candidate.isActive || candidate.isHeld || candidate.isAudible || candidate.isBusy);

export function pickAutoSleep(candidates: readonly SleepCandidate[], now: number, config: SleepConfig): string[] {
  return candidates
    .filter((candidate) => {
      const afterMs = autoSleepAfterMs(candidate, config);
      if (!maySleep(candidate) || afterMs === null) return false;
      return now >= (candidate.notBefore ?? 0) && now - candidate.lastActivityAt >= afterMs;
    })
    .map(({ id }) => id);
}

/** The one to go while memory is short: the longest unused. */
export function pickMemorySleep(
  candidates: readonly SleepCandidate[],
  now: number,
  config: SleepConfig,
): string | null {
  const isIdle = (at: number) => now - at >= MEMORY_MIN_IDLE_MS;
  const eligible = candidates.filter(
    (candidate) =>
      maySleep(candidate) &&
      sleepsByItself(candidate, config) &&
      isIdle(candidate.lastActivityAt) &&
      (candidate.lastInputAt === null || isIdle(candidate.lastInputAt)),
  );
  const [first, ...rest] = eligible;
  if (!first) return null;
  return rest.reduce((oldest, next) => (next.lastActivityAt < oldest.lastActivityAt ? next : oldest), first).id;
}

/** How often to look for services that may sleep. */
export function sweepIntervalMs({ hibernateAfterMs, autoAfterMs, onDemandEnabled }: SleepConfig): number {
  const delays = [hibernateAfterMs ?? 0, onDemandEnabled ? autoAfterMs : 0].filter((delayMs) => delayMs > 0);
  if (delays.length === 0) return MAX_SWEEP_MS;
  return Math.min(MAX_SWEEP_MS, Math.max(MIN_SWEEP_MS, Math.floor(Math.min(...delays) / 4)));
}
