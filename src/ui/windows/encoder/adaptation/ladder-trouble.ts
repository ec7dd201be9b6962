// Judges one tick of statistics: is the computer or the network too slow for the current tier?
import { LIVE_VIEW_V2 as V2 } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewLimitation } from '../../../../shared/sharing/live-view-values';
import type { Ladder, TickRecord } from './ladder';
import type { Tier } from './ladder-tiers';

/**
 * Null means that a value is not known, which the code below keeps apart from zero.
 */
export type LadderTick = Readonly<
  Record<'fpsSrc' | 'fpsSent' | 'cpuMs' | 'bwMs' | 'encodeMs' | 'availKbps' | 'sentKbps', number | null> & {
    now: number;
    dtMs: number;
    /** The service's picture is being sent. */
    live: boolean;
    reason: LiveViewLimitation | null;
    frames: number;
  }
>;

/**
 * A longer gap between two ticks counts as this much at most, so one late tick cannot fill a whole
 * limit by itself.
 */
const LONGEST_TICK_MS = 2_500;
/** After a change the encoder needs a moment to catch up. */
const SETTLE_MS = 2_500;
/** Ticks do not come on the dot. */
const NEARLY = 0.95;
const SATURATED_RATIO = 0.7;
const SPARE_RATIO = 1.1;

/**
 * The time one frame may take is a share of the frame interval, which is 33.3 ms at 30 fps and
 * 66.7 ms at 15. A step to a lower frame rate therefore loosens the budget.
 */
export const encodeBudgetMs = ({ fps }: Tier) => (V2.encodeBudgetRatio * 1_000) / fps;
/**
 * A source slower than the tier sets the goal, so a page drawn at 12 fps is not held against the
 * encoder.
 */
export const reachableFps = (tier: Tier, tick: LadderTick) => Math.min(tier.fps, tick.fpsSrc ?? 0);
export const recordsWithin = (window: readonly TickRecord[], spanMs: number, now: number) =>
  window.filter(({ at }) => now - at < spanMs);
const sum = (window: readonly TickRecord[], read: (record: TickRecord) => number) =>
  window.reduce((total, record) => total + read(record), 0);

/**
 * The average is weighted by frames: 30 frames at 10 ms and 10 at 20 ms give 12.5 ms. It is null
 * until the records cover nearly the whole span, and also when one of them lacks its encoding time
 * or no frame was encoded.
 */
export function averageEncodeMs(window: readonly TickRecord[], now: number): number | null {
  const recent = recordsWithin(window, V2.encodeBudgetMs, now);
  const frames = sum(recent, (record) => record.frames);
  const isCovered =
    sum(recent, ({ dtMs }) => dtMs) >= NEARLY * V2.encodeBudgetMs && recent.every(({ encMs }) => encMs !== null);
  return isCovered && frames > 0 ? sum(recent, (record) => record.encMs! * record.frames) / frames : null;
}

function readTick(ladder: Ladder, tier: Tier, tick: LadderTick) {
  const { now, fpsSent, sentKbps, availKbps, reason } = tick;
  const dtMs = Math.min(tick.dtMs, LONGEST_TICK_MS);
  // Without a measured duration, the whole tick is blamed on the cause that the limitation reason
  // names, or nothing is. A measured duration counts for no more than the tick.
  const measured = (ms: number | null, cause: LiveViewLimitation) =>
    Math.min(dtMs, ms ?? (reason === cause ? dtMs : 0));
  const isBelow = (ratio: number) => fpsSent !== null && fpsSent < ratio * reachableFps(tier, tick);
  const isShort = isBelow(V2.bwFpsRatio);
  const isSourceActive = (tick.fpsSrc ?? 0) >= Math.max(V2.sourceIdleFps, tier.fps / 2);
  const isLinkKnown = sentKbps !== null && availKbps !== null;
  const isLinkFree = isLinkKnown && sentKbps < SATURATED_RATIO * availKbps;
  // With both bitrates known, the link is full from 70 percent of the estimate on: 600 of 1000
  // kbit/s is free, 700 is not. With either unknown, missing frames are the only sign.
  const isSaturated = !isLinkFree && (isLinkKnown || isShort);
  const bwMs = measured(tick.bwMs, 'bandwidth');
  // The latest change of any kind starts the settling time, so a dip right after a step is not
  // taken for a slow computer.
  const isSettled = now - Math.max(ladder.lastDownAt, ladder.lastUpAt, ladder.lastCodecAt) >= SETTLE_MS;

  // Frames that fall behind on a free link are the computer's doing.
  const isLagging = isBelow(tier.fps > 30 ? 0.7 : 0.8) && isLinkFree && bwMs === 0 && reason !== 'bandwidth';
  const lagMs = isSourceActive && isLagging && isSettled ? dtMs : 0;
  const hasLessThan = (kbps: number) => isSourceActive && isSaturated && availKbps !== null && availKbps < kbps;
  const isAvailLow = hasLessThan(V2.bwAvailRatio * tier.kbps);
  // An estimate far below the tier's bitrate is enough by itself. One that is only a little below
  // counts when frames are missing as well.
  const satMs = isAvailLow || (isShort && hasLessThan(tier.kbps)) ? dtMs : 0;
  // The larger of the two is taken, not their sum, because both may describe the same stretch of
  // time.
  const cpuMs = Math.max(measured(tick.cpuMs, 'cpu'), lagMs);
  const record = {
    at: now,
    dtMs,
    cpuMs,
    bwMs: Math.max(bwMs, satMs),
    lagMs,
    satMs,
    encMs: tick.encodeMs,
    frames: tick.frames,
  };
  return { record, isShort, isAvailLow };
}

/** The ladder with this tick counted, and what there is too little of. */
export function judgeTick(
  ladder: Ladder,
  tier: Tier,
  tick: LadderTick,
  isSoftware: boolean,
): { ladder: Ladder; trouble: Ladder['lastDownCause'] } {
  const { record, isShort, isAvailLow } = readTick(ladder, tier, tick);
  const window = recordsWithin([...ladder.window, record], V2.cpuWindowMs, tick.now);
  const isOverBudget = (ms: number | null) => isSoftware && ms !== null && ms > encodeBudgetMs(tier);
  // One tick over the encoding budget ends the clean while, even though trouble is only reported
  // from the average over several ticks.
  const isClean = record.cpuMs === 0 && record.bwMs === 0 && !(record.frames > 0 && isOverBudget(record.encMs));
  const hasSpare = tick.availKbps !== null && tick.availKbps >= SPARE_RATIO * tier.kbps && !isShort;
  const counted = {
    ...ladder,
    window,
    availLowMs: isAvailLow ? ladder.availLowMs + record.dtMs : 0,
    cleanMs: isClean ? ladder.cleanMs + record.dtMs : 0,
    spareMs: hasSpare ? ladder.spareMs + record.dtMs : 0,
  };

  const total = (key: 'cpuMs' | 'bwMs' | 'lagMs' | 'satMs') => sum(window, (known) => known[key]);
  // CPU trouble is tested first, so it wins when both limits are reached in the same tick.
  if (total('cpuMs') >= NEARLY * V2.cpuLimitedMs || isOverBudget(averageEncodeMs(window, tick.now)))
    return { ladder: counted, trouble: 'cpu' };
  // Old records alone are not enough here: the present tick must still be short of frames or of
  // bandwidth, so a problem that has passed causes no step down.
  const isLimited = total('bwMs') >= NEARLY * V2.bwLimitedMs && (isShort || isAvailLow);
  // availLowMs starts again at 0 with the first tick that is not low, so this limit takes an
  // unbroken run, unlike the sums over the window.
  if (isLimited || counted.availLowMs >= V2.bwAvailMs) return { ladder: counted, trouble: 'bandwidth' };
  // Now the one and now the other: neither would reach its limit alone.
  const mixedMs = ({ lagMs, satMs }: TickRecord) => Math.max(lagMs, satMs);
  if (mixedMs(record) === 0 || sum(window, mixedMs) < NEARLY * V2.cpuLimitedMs)
    return { ladder: counted, trouble: null };
  // The larger share names the cause, and a tie goes to bandwidth.
  return { ladder: counted, trouble: total('lagMs') > total('satMs') ? 'cpu' : 'bandwidth' };
}
