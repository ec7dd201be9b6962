// The 2.0 profile of one session: keeps its ladder and its codec in step with the viewer's wishes and the path.
import type { CaptureTarget, EncoderPrefs } from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_LIMITS as LIMITS, LIVE_VIEW_V2 as V2 } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewGpuState } from '../../../../shared/sharing/live-view-vocabulary';
import { changeLadderCodec, currentTier, freshLadder, type Ladder, reconfigureLadder } from '../adaptation/ladder';
import { stepLadder } from '../adaptation/ladder-step';
import { type LadderConfig, ladderTiers } from '../adaptation/ladder-tiers';
import type { SendSample } from '../adaptation/send-sample';
import { probeVariantEncoding } from '../codecs/codec-probes';
import { type HardwareMap, rankSendVariants } from '../codecs/codec-ranking';
import type { CodecVariant } from '../codecs/codec-variants';
import type { SessionContext } from '../session/session-context';
import { isSameBox } from './constraint-gate';
import type { SenderParameters } from './sender-parameters';

export type V2ProfileDeps = {
  session: SessionContext;
  parameters: SenderParameters;
  gpu: LiveViewGpuState;
  hwHint: () => HardwareMap;
  /** Also while the path is not known. */
  isRelayed: () => boolean;
  /** It will not find a direct way later. */
  isRelayOnly: () => boolean;
  /** The tier or the codec may be another now. */
  onChange: () => void;
};

const UNTIL_TARGET: CaptureTarget = { w: LIMITS.captureMaxWidth, h: LIMITS.captureMaxHeight, fps: V2.maxFps };
const IGNORED_TICKS = 2;

export function createV2Profile({ session, parameters, gpu, hwHint, isRelayed, isRelayOnly, onChange }: V2ProfileDeps) {
  const { env } = session;
  let prefs: EncoderPrefs | null = null;
  let target: CaptureTarget | null = null;
  /** Null while the classic profile is in force. */
  let ladder: Ladder | null = null;
  let probed: HardwareMap = {};
  let probe: Promise<void> | null = null;
  /** Until then the codec may change freely. */
  let hasSentContent = false;
  // Infinity means that no codec change is waiting; stepV2 compares the time of its tick with it.
  let deferredCodecAt = Infinity;
  let ignoredTicks = 0;

  // Null stands for the classic profile, also before the first prefs. The frame rate becomes one
  // of two: a wish of 60 with a target of 24 gives 30, with a target of 50 it gives 60.
  function resolveConfig(): LadderConfig | null {
    if (!prefs || prefs.quality === 'klasik') return null;
    const { w, h, fps } = target ?? UNTIL_TARGET;
    const maxFps = Math.min(prefs.maxFps, fps) <= 30 ? 30 : 60;
    return { quality: prefs.quality, target: { w, h }, maxFps, relay: isRelayed(), relayCapKbps: prefs.relayCapKbps };
  }

  /** The best that the session may come to send. */
  const rankTarget = (config: LadderConfig) =>
    ladderTiers({ ...config, relay: config.relay && isRelayOnly() }, 'h264-cb')[0];
  // What the probes found goes over the hint. A config without tiers is ranked for a zero size.
  const rankFor = (config: LadderConfig) =>
    rankSendVariants({
      candidates: parameters.negotiatedVariants(),
      hw: { ...hwHint(), ...probed },
      gpu,
      decode: prefs?.decode ?? [],
      target: rankTarget(config) ?? { w: 0, h: 0, fps: 0 },
    });

  // Takes the best-ranked codec, but stays with the current one while the size is unknown, or when
  // content has been sent and the last change is less than codecSwitchMinMs ago. In the second
  // case the time is noted for stepV2. A current codec that is no longer in the rank is left at
  // once.
  function chooseCodec(config: LadderConfig): CodecVariant {
    const { rank } = rankFor(config);
    const current = parameters.currentVariant();
    const best = rank[0] ?? current ?? 'vp8';
    const freeAt = parameters.lastCodecChangeAt() + V2.codecSwitchMinMs;
    deferredCodecAt = Infinity;
    if (!current || current === best || !rank.includes(current)) return best;
    if (!target) return current; // the size will decide
    if (!hasSentContent || env.timers.monotonicMs() >= freeAt) return best;
    deferredCodecAt = freeAt;
    return current;
  }

  function take(next: Ladder | null) {
    if (next?.codec !== ladder?.codec) ignoredTicks = 0;
    ladder = next;
    onChange();
  }
  // Starts a new ladder with a newly chosen codec; from the old one it carries over the time of
  // the last codec change.
  const beginAnew = (config: LadderConfig) => take(freshLadder(config, chooseCodec(config), ladder?.lastCodecAt));

  /** Whether the graphics card helps depends on the size. */
  function startProbe(config: LadderConfig) {
    const size = rankTarget(config);
    if (!size || !env.encodingInfo) return;
    const started: Promise<void> = probeVariantEncoding(env, size).then(({ hw }) => {
      // A newer probe makes this answer out of date; the ladder may also have gone or the session
      // ended while it ran.
      if (probe !== started || !ladder || session.isEnded()) return;
      probed = { ...probed, ...hw };
      // The codec is chosen again only before content was sent and with a known size; later the
      // finding merely counts in the next ranking.
      if (!hasSentContent && target && rankFor(ladder.config).rank[0] !== ladder.codec) beginAnew(ladder.config);
    });
    probe = started;
  }

  function reconfigure() {
    const config = resolveConfig();
    if (!config) return take(null);
    if (!ladder) {
      beginAnew(config);
      return startProbe(config);
    }
    // resolveConfig builds a new object each time, so the contents are compared. Equal ones leave
    // the ladder and its progress alone and call no onChange.
    if (JSON.stringify(config) !== JSON.stringify(ladder.config)) take(reconfigureLadder(ladder, config));
  }

  // Counts the ticks in a row in which another codec is sent than the ladder asks for; at two,
  // parameters is told that the codec is ignored. Samples without a codec or sent frames leave the
  // count as it is.
  function checkSentCodec({ variant, fpsSent }: SendSample) {
    if (!variant || !fpsSent || parameters.codecSwitch() !== 'yes') return;
    ignoredTicks = variant === ladder?.codec ? 0 : ignoredTicks + 1;
    if (ignoredTicks >= IGNORED_TICKS) parameters.noteCodecIgnored();
  }

  const tier = () => ladder && currentTier(ladder);

  return Object.freeze({
    ladder: () => ladder,
    tier,
    prefs: () => prefs,
    /** Nothing is missing that the first picture should wait for. */
    isSettled: () => prefs !== null && (ladder === null || target !== null),
    whenProbed: async () => probe,
    fastStartKbps: () => (ladder && prefs?.fastStart ? Math.min(V2.fastStartKbps, tier()?.kbps ?? Infinity) : null),
    // The ladder's codec comes first and the Set drops its second mention: with vp8 in use and a
    // rank of h264-cb, vp8 the order is vp8, h264-cb.
    answerOrder: () => ladder && [...new Set([ladder.codec, ...rankFor(ladder.config).rank])],
    noteContentSent() {
      hasSentContent ||= ladder !== null;
    },
    notePath: reconfigure,
    setPrefs(next: EncoderPrefs) {
      prefs = next;
      reconfigure();
    },
    setTarget(next: CaptureTarget) {
      if (isSameBox(next, target)) return;
      const isFirst = target === null;
      target = next;
      const config = resolveConfig();
      if (!config) return;
      // chooseCodec keeps the current codec while the size is unknown, so the first size has to
      // bring a new choice.
      if (isFirst && !hasSentContent) beginAnew(config);
      else reconfigure();
      startProbe(config);
    },
    stepV2(sample: SendSample, tick: { now: number; dtMs: number; live: boolean }) {
      if (!ladder) return;
      const ranking = rankFor(ladder.config);
      // The ranking is fresh, so a deferred change is dropped if the ladder's codec has become the
      // best again.
      if (tick.now >= deferredCodecAt) {
        deferredCodecAt = Infinity;
        const [best = ladder.codec] = ranking.rank;
        if (best !== ladder.codec) take(changeLadderCodec(ladder, best, tick.now));
      } else if (tick.live) checkSentCodec(sample);
      const choice = { ...ranking, switchable: parameters.codecSwitch() !== 'no', observedHw: sample.hw };
      const next = stepLadder(ladder, { ...sample, ...tick, reason: sample.limitation }, choice);
      // onChange is called only for another tier or codec; other progress of the ladder is stored
      // silently.
      if (next.index !== ladder.index || next.codec !== ladder.codec) take(next);
      else ladder = next;
    },
  });
}
