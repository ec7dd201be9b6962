// How many messages a viewer may send. One who goes on sending too many is flooding.
import {
  LIVE_VIEW_INPUT_RATES,
  LIVE_VIEW_LIMITS,
  type LiveViewRateCategory,
} from '../../../../shared/sharing/live-view-limits';
import { createTokenBucket, type TokenBucket } from '../../../base/limits/token-bucket';

type BucketName = keyof typeof LIVE_VIEW_INPUT_RATES;
const LIVE_VIEW_INPUT_BURSTS: Record<BucketName, number> = {
  move: 120,
  mouseButton: 40,
  wheel: 120,
  key: 80,
  text: 40,
  cmd: 20,
  control: 20,
  total: 400,
};
const FLOOD_QUIET_MS = 1_000;

export function createInputRateLimiter() {
  const buckets = new Map<BucketName, TokenBucket>();
  let dropped = 0;
  /** The first and the last of drops that follow each other closely. */
  let run = { from: -Infinity, to: -Infinity };
  const isInRun = (now: number) => now - run.to <= FLOOD_QUIET_MS;

  function charge(name: BucketName, now: number): boolean {
    if (!buckets.has(name))
      buckets.set(name, createTokenBucket(LIVE_VIEW_INPUT_RATES[name], LIVE_VIEW_INPUT_BURSTS[name]));
    if (buckets.get(name)!.take(now)) return true;
    dropped++;
    run = { from: isInRun(now) ? run.from : now, to: now };
    return false;
  }

  return Object.freeze({
    take: (category: LiveViewRateCategory, now: number) => charge('total', now) && charge(category, now),
    noteInvalid: (now: number) => void charge('total', now),
    flooding: (now: number) => isInRun(now) && run.to - run.from > LIVE_VIEW_LIMITS.inputFloodMs,
    dropped: () => dropped,
  });
}
