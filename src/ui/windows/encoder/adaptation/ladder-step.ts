// One step on the quality ladder: down or to another codec in trouble, up after a clean while.
import { LIVE_VIEW_V2 as V2 } from '../../../../shared/sharing/live-view-limits';
import type { Ranking } from '../codecs/codec-ranking';
import type { CodecVariant } from '../codecs/codec-variants';
import { changeLadderCodec, currentTier, type Ladder, NO_MEASUREMENTS } from './ladder';
import { pixelRate, type Tier } from './ladder-tiers';
import {
  averageEncodeMs,
  encodeBudgetMs,
  judgeTick,
  type LadderTick,
  reachableFps,
  recordsWithin,
} from './ladder-trouble';

/**
 * observedHw is what was seen of the running encoder; when it is null, stepLadder goes by the gpu
 * list instead.
 */
export type CodecChoice = Ranking & { switchable: boolean; observedHw: boolean | null };

const SPARE_MS = 6_000;
const UP_BUDGET_RATIO = 0.8;
const UP_FPS_RATIO = 0.95;

/** A step up that fails soon is tried less often. */
function noteDown(ladder: Ladder, cause: 'cpu' | 'bandwidth', now: number): Ladder {
  // The wait doubles only when this step down comes within upRelapseMs of the last step up, and it
  // stays between the two backoff limits. A later step down leaves it alone, and so does one with
  // no step up before it, because lastUpAt is then minus infinity.
  const doubled = Math.min(V2.upBackoffMaxMs, Math.max(V2.upBackoffMinMs, 2 * ladder.upWaitMs));
  const upWaitMs = now - ladder.lastUpAt <= V2.upRelapseMs ? doubled : ladder.upWaitMs;
  return { ...ladder, ...NO_MEASUREMENTS, upWaitMs, lastDownAt: now, lastDownCause: cause, downs: ladder.downs + 1 };
}

const noteUp = (ladder: Ladder, now: number): Ladder => ({
  ...ladder,
  ...NO_MEASUREMENTS,
  lastUpAt: now,
  downs: Math.max(0, ladder.downs - 1),
});

function stepDown(ladder: Ladder, cause: 'cpu' | 'bandwidth', now: number): Ladder {
  // On the lowest tier there is nowhere to go, so only the measurements are cleared. The same
  // trouble must then build up afresh before it is reported again, and downs and lastDownAt stay
  // as they were.
  if (ladder.index >= ladder.tiers.length - 1) return { ...ladder, ...NO_MEASUREMENTS };
  return { ...noteDown(ladder, cause, now), index: ladder.index + 1 };
}

function mayChangeTo(variant: CodecVariant, ladder: Ladder, { rank, avoid, switchable }: CodecChoice, now: number) {
  const { codec, config, lastCodecAt } = ladder;
  // Only these two qualities may change codec, and not within codecSwitchMinMs of the last change.
  // An avoided variant is taken only if the current codec is avoided too.
  const isFree = switchable && ['auto', 'lancar'].includes(config.quality) && now - lastCodecAt >= V2.codecSwitchMinMs;
  return isFree && variant !== codec && rank.includes(variant) && (!avoid.includes(variant) || avoid.includes(codec));
}

function hasRoomFor(next: Tier, tier: Tier, ladder: Ladder, tick: LadderTick, isSoftware: boolean): boolean {
  const { sentKbps, availKbps, fpsSent } = tick;
  // The bitrate now sent is scaled by the pixel rate, but never above what the next tier asks for.
  // For instance, 2000 kbit/s at 1280x720 and 30 fps becomes 3125 at 1600x900 and 30 fps. With no
  // sent bitrate known, the next tier's full figure counts.
  const need = Math.min(next.kbps, ((sentKbps ?? Infinity) * pixelRate(next)) / pixelRate(tier));
  const hasBandwidth =
    ladder.lastDownCause !== 'bandwidth' ||
    (availKbps ?? Infinity) >= V2.upHeadroom * need ||
    ladder.spareMs >= SPARE_MS;
  // Encoding time is scaled by area alone, since the frame rate already enters through the next
  // tier's budget. No average counts as 0 and so does not hold the step back.
  const encodeMs = ((averageEncodeMs(ladder.window, tick.now) ?? 0) * next.w * next.h) / (tier.w * tier.h);
  const hasCpu = !isSoftware || encodeMs <= UP_BUDGET_RATIO * encodeBudgetMs(next);
  return hasBandwidth && hasCpu && (fpsSent ?? Infinity) >= UP_FPS_RATIO * reachableFps(tier, tick);
}

export function stepLadder(before: Ladder, tick: LadderTick, choice: CodecChoice): Ladder {
  const { now } = tick;
  // A step up that has outlasted upBackoffMinMs without a step down ends the backoff, and the wait
  // returns to its starting value.
  const hasHeld = before.lastUpAt > before.lastDownAt && now - before.lastUpAt >= V2.upBackoffMinMs;
  const rested = hasHeld ? { ...before, upWaitMs: V2.upCleanMs } : before;
  const tier = currentTier(rested);
  // A still page sends hardly any frames, which says nothing about the computer or the network.
  if (!tier || !tick.live || (tick.fpsSrc ?? 0) < V2.sourceIdleFps || tick.dtMs <= 0) {
    // An idle tick adds no record, but old ones still age out of the window. cleanMs and spareMs
    // are neither raised nor reset, so a clean while can continue after a pause.
    return { ...rested, window: recordsWithin(rested.window, V2.cpuWindowMs, now), availLowMs: 0 };
  }

  const isSoftware = !(choice.observedHw ?? choice.gpu.includes(rested.codec));
  const { ladder, trouble } = judgeTick(rested, tier, tick, isSoftware);
  if (trouble === 'cpu') {
    // Codecs in the trail were already left for want of CPU, so skipping them keeps the ladder
    // from going round in circles.
    const relief = choice.gpu.find(
      (variant) => !ladder.trail.includes(variant) && mayChangeTo(variant, ladder, choice, now),
    );
    if (!isSoftware || !relief) return stepDown(ladder, 'cpu', now);
    // The codec changes while the index stays, unless the new list of tiers is shorter. The trail
    // takes its entry from the old ladder, because the changed one already names the new codec.
    return { ...noteDown(changeLadderCodec(ladder, relief, now), 'cpu', now), trail: [...ladder.trail, ladder.codec] };
  }
  if (trouble === 'bandwidth') {
    // This quality has a single tier, so there is no lower one to take.
    return ladder.config.quality === 'lancar' ? { ...ladder, availLowMs: 0 } : stepDown(ladder, 'bandwidth', now);
  }

  if (ladder.cleanMs < V2.upCleanMs || now - ladder.lastUpAt < ladder.upWaitMs) return ladder;
  const former = ladder.trail.at(-1);
  // After bandwidth trouble, the codec left last is tried again before a higher tier. While the
  // trail still has entries the cause stays 'bandwidth', so the next clean while can take back
  // another one; after the last it becomes null.
  if (ladder.lastDownCause === 'bandwidth' && former && mayChangeTo(former, ladder, choice, now)) {
    const trail = ladder.trail.slice(0, -1);
    return {
      ...noteUp(changeLadderCodec(ladder, former, now), now),
      trail,
      lastDownCause: trail.length > 0 ? 'bandwidth' : null,
    };
  }
  // On the best tier this reads index -1, which gives undefined, and the ladder stays as it is.
  const next = ladder.tiers[ladder.index - 1];
  return next && hasRoomFor(next, tier, ladder, tick, isSoftware)
    ? { ...noteUp(ladder, now), index: ladder.index - 1 }
    : ladder;
}
