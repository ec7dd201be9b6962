// The video of one session: joins the track, the sender's parameters, and the two profiles that decide about them.
import type { LiveViewStatsV2 } from '../../../../shared/sharing/live-view-desktop-message';
import type { CaptureTarget } from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_V2_MODES } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewQualityMode } from '../../../../shared/sharing/live-view-vocabulary';
import {
  CLASSIC_QUALITY_PRESETS,
  classicCpuStep,
  classicEncoding,
  classicLimits,
  FRESH_CPU_STATE,
} from '../adaptation/classic-quality';
import type { SendSample } from '../adaptation/send-sample';
import { within } from '../waiting';
import type { CaptureWish } from './capture';
import { createSenderParameters, type WantedEncoding } from './sender-parameters';
import { createTrackSwitch } from './track-switch';
import { createV2Profile, type V2ProfileDeps } from './v2-profile';

/**
 * Decides what the capture and the sender should be, and passes that on to both. The v2 profile
 * decides while it has a ladder and a tier; otherwise the classic preset does, lowered by the CPU
 * level. A new quality, a new CPU level, an attached track and the v2 profile's own changes all
 * end in `apply`. Samples come back through `adapt`, which steps whichever profile is in charge.
 * The parts receive functions instead of values, so they see the newest state when they act.
 */
export type SessionVideoDeps = Omit<V2ProfileDeps, 'parameters' | 'onChange'> & {
  quality: LiveViewQualityMode;
  allowV2: boolean;
};
export type SessionVideo = ReturnType<typeof createSessionVideo>;

const PREFS_HOLD_MS = 400;
const CODEC_HOLD_MS = 300;

export function createSessionVideo({ quality, allowV2, ...deps }: SessionVideoDeps) {
  const { session } = deps;
  const { timers } = session.env;
  let mode = quality;
  let cpu = FRESH_CPU_STATE;
  let isPaused = false;
  let hasSentContent = false;
  // Does nothing until a hold is waiting, so `apply` can call it at any time.
  let releaseHold = () => {};

  // `wantedEncoding` uses `v2` and `tracks`, which are created below. That works because it is
  // called only during a pass, not here.
  const parameters = createSenderParameters(session, wantedEncoding);
  const v2 = createV2Profile({ ...deps, parameters, onChange: apply });
  const tracks = createTrackSwitch({
    session,
    wish,
    hold: holdForPrefs,
    onResized: parameters.scheduleParams,
    onAttached() {
      hasSentContent = true;
      v2.noteContentSent();
      apply();
    },
  });

  function wish(): CaptureWish {
    const [ladder, tier] = [v2.ladder(), v2.tier()];
    if (!ladder || !tier) return { box: classicLimits(mode, cpu.level), isExact: false, contentHint: 'text' };
    return { box: tier, isExact: true, contentHint: LIVE_VIEW_V2_MODES[ladder.config.quality].contentHint };
  }

  function wantedEncoding(): WantedEncoding {
    const [ladder, tier] = [v2.ladder(), v2.tier()];
    const active = !isPaused;
    if (!ladder || !tier) {
      // The classic values depend on the captured width, which is one reason why `onResized`
      // schedules the parameters again.
      const values = { active, ...classicEncoding(mode, cpu.level, tracks.capturedSize().width) };
      return { values, degradation: 'maintain-resolution', variant: null };
    }
    // A tier of 2500 kbps becomes 2,500,000 bits per second. The scale stays 1, because the
    // capture itself is asked for in the tier's size.
    const values = { active, maxBitrate: tier.kbps * 1_000, maxFramerate: tier.fps, scaleResolutionDownBy: 1 };
    return { values, degradation: LIVE_VIEW_V2_MODES[ladder.config.quality].degradation, variant: ladder.codec };
  }

  function apply() {
    // Without a capture only the sender is updated.
    tracks.capture()?.follow(wish());
    parameters.scheduleParams();
    if (v2.isSettled()) releaseHold();
  }

  /** Else the first picture would be a classic one, and be replaced a moment later. */
  async function holdForPrefs(overtaken: Promise<void>) {
    // Nothing is held for a session without v2, nor once content has been sent, when waiting would
    // only delay the picture.
    if (!allowV2 || hasSentContent) return;
    // A hold ends with its work, when it is overtaken, or at its limit, whichever is first. Both
    // together last 700 ms at most.
    const hold = (limitMs: number, work: Promise<unknown>) => within(timers, limitMs, Promise.race([work, overtaken]));
    // The promise's executor puts its resolver into `releaseHold`, and `apply` calls that as soon
    // as v2 is settled.
    if (!v2.isSettled()) await hold(PREFS_HOLD_MS, new Promise<void>((resolve) => (releaseHold = resolve)));
    // Waits for the probe and then for the running parameter pass, so that the codec can be in
    // place before the first picture.
    if (v2.ladder()) await hold(CODEC_HOLD_MS, v2.whenProbed().then(parameters.paramsIdle));
  }

  function statsV2(sample: SendSample): LiveViewStatsV2 {
    // Shaped like a tier, so that the line below can split either one into its name and its
    // target. The bitrate goes from bits to kilobits: 3,000,000 would become 3000.
    const classic = {
      tier: 'classic',
      ...classicLimits(mode, cpu.level),
      kbps: CLASSIC_QUALITY_PRESETS[mode].maxBitrate / 1_000,
    };
    const { tier, ...target } = v2.tier() ?? classic;
    const { impl, hw, profile, pair, nack, pli } = sample;
    return {
      fps_src: sample.fpsSrc,
      w: sample.frameWidth,
      h: sample.frameHeight,
      tier,
      target,
      enc: { impl, hw, ms: sample.encodeMs ?? sample.encodeMsTotal, profile },
      pair,
      avail_kbps: sample.availKbps,
      loss_pct: sample.lossPct,
      nack,
      pli,
    };
  }

  return Object.freeze({
    showNeutral: tracks.showNeutral,
    fillSender: tracks.fillSender,
    stop: tracks.stop,
    scheduleParams: parameters.scheduleParams,
    fastStartKbps: v2.fastStartKbps,
    answerOrder: v2.answerOrder,
    notePath: v2.notePath,
    setTarget: v2.setTarget,
    setPrefs: v2.setPrefs,
    hasPrefs: () => v2.prefs() !== null,
    statsV2,
    captureView(ticketId: string | null, target: CaptureTarget | null) {
      // The target goes first, so that a capture started by the next call can already be sized by
      // it.
      if (target) v2.setTarget(target);
      tracks.captureView(ticketId);
    },
    setQuality(next: LiveViewQualityMode) {
      mode = next;
      apply();
    },
    setPaused(paused: boolean) {
      isPaused = paused;
      // Pausing changes only `active` in the encoding, so the capture need not follow.
      parameters.scheduleParams();
    },
    /** With each tick of the statistics. */
    adapt(sample: SendSample, now: number, dtMs: number) {
      // While paused there is no capture to judge: the size is not checked, v2 steps with `live`
      // false, and the classic step gets no limitation.
      const capture = isPaused ? null : tracks.capture();
      capture?.checkSize(sample);
      if (v2.ladder()) return v2.stepV2(sample, { now, dtMs, live: capture !== null });
      const { level } = cpu;
      // The state is replaced on each tick, but only another level changes the limits and is worth
      // an `apply`.
      cpu = classicCpuStep(cpu, { limitation: capture && sample.limitation, dtMs }, mode);
      if (cpu.level !== level) apply();
    },
  });
}
