// Asks the browser what this PC can encode, and how well. A probe never fails, and never waits long.
import { attemptAsync } from '../../../../shared/base/attempt';
import type { LiveViewEncoderInfo } from '../../../../shared/sharing/live-view-desktop-message';
import type { CaptureTarget } from '../../../../shared/sharing/live-view-encoder-messages';
import { LIVE_VIEW_LIMITS as LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { LiveViewCodecCapability } from '../../../../shared/sharing/live-view-values';
import { LIVE_VIEW_CODECS } from '../../../../shared/sharing/live-view-vocabulary';
import type { EncoderEnvironment } from '../environment';
import { TOO_LATE, within } from '../waiting';
import type { HardwareMap } from './codec-ranking';
import {
  CODEC_VARIANTS,
  type CodecVariant,
  capabilityOfVariant,
  codecVariantOf,
  familyOf,
  familyOfVariant,
  isBaselineH264,
  LIVE_VIEW_CODEC_MIME,
  profileOf,
} from './codec-variants';

type ProbeDeps = Pick<EncoderEnvironment, 'sendCodecs' | 'encodingInfo' | 'timers'>;
type ProbeSize = CaptureTarget & { kbps: number };

const CLASSIC_SIZE: ProbeSize = {
  w: LIMITS.captureMaxWidth,
  h: LIMITS.captureMaxHeight,
  fps: LIMITS.captureMaxFps,
  kbps: 2_500,
};
/**
 * This limit holds for each family on its own and the families are asked in turn, so the waits add
 * up. The limit for variants covers all of them together.
 */
const FAMILY_LIMIT_MS = 3_000;
const VARIANTS_LIMIT_MS = 1_500;

/**
 * Without encodingInfo the answer is undefined, which callers treat as unknown and not as
 * unsupported. The browser expects bits per second, hence the factor of 1000.
 */
const ask = ({ encodingInfo }: ProbeDeps, contentType: string, { w, h, fps, kbps }: ProbeSize) =>
  attemptAsync(
    () =>
      encodingInfo?.({
        type: 'webrtc',
        video: { contentType, width: w, height: h, bitrate: kbps * 1_000, framerate: fps },
      }),
    () => undefined,
  );

export async function probeCodecList(deps: ProbeDeps): Promise<LiveViewCodecCapability[]> {
  // H.264 counts only in the one form that isBaselineH264 accepts, and VP9 only with profile 0.
  // The other families count in any form.
  const isUsable = (codec: RTCRtpCodec) =>
    familyOf(codec) === 'h264' ? isBaselineH264(codec) : familyOf(codec) !== 'vp9' || codecVariantOf(codec) !== null;
  const families = deps.sendCodecs().filter(isUsable).map(familyOf);
  const records: LiveViewCodecCapability[] = [];
  for (const codec of LIVE_VIEW_CODECS.filter((family) => families.includes(family))) {
    const answer = await within(deps.timers, FAMILY_LIMIT_MS, ask(deps, LIVE_VIEW_CODEC_MIME[codec], CLASSIC_SIZE));
    // A family without an answer stays in the list, with smooth assumed for VP8 and H.264 only. A
    // family that the browser calls unsupported is left out.
    if (answer === TOO_LATE || !answer)
      records.push({ codec, smooth: codec === 'vp8' || codec === 'h264', power_efficient: false });
    else if (answer.supported) records.push({ codec, smooth: answer.smooth, power_efficient: answer.powerEfficient });
  }
  return records;
}

/** Holds only the variants that got an answer in time. */
export async function probeVariantEncoding(deps: ProbeDeps, size: ProbeSize) {
  // All questions write into these two as their answers arrive, so they hold a usable part of the
  // result at any moment.
  const hw: HardwareMap = {};
  const unsupported: CodecVariant[] = [];
  const capabilities = deps.sendCodecs();
  const questions = CODEC_VARIANTS.map(async (variant) => {
    const codec = capabilityOfVariant(capabilities, variant);
    if (!codec) return;
    // The full format line is asked first, and the bare type only when that brought no answer. An
    // answer of "not supported" is still an answer and is not asked again.
    const exact = codec.sdpFmtpLine && (await ask(deps, `${codec.mimeType};${codec.sdpFmtpLine}`, size));
    const answer = exact || (await ask(deps, codec.mimeType, size));
    if (!answer) return;
    hw[variant] = answer.supported && answer.powerEfficient;
    if (!answer.supported) unsupported.push(variant);
  });
  // Running out of time is no error here: the variants answered so far are returned, and the rest
  // are missing from both results.
  await within(deps.timers, VARIANTS_LIMIT_MS, Promise.all(questions));
  // Questions that are still open go on writing after the time limit. The copies keep such late
  // answers from changing a result the caller already holds.
  return { hw: { ...hw }, unsupported: [...unsupported] };
}

export async function probeEncoderList(deps: ProbeDeps): Promise<{ encoders: LiveViewEncoderInfo[]; hw: HardwareMap }> {
  const { hw, unsupported } = await probeVariantEncoding(deps, CLASSIC_SIZE);
  // A variant without an answer in time is still listed, with hw null for unknown. Only those the
  // browser lacks or called unsupported drop out.
  const encoders = CODEC_VARIANTS.flatMap((variant) => {
    const codec = capabilityOfVariant(deps.sendCodecs(), variant);
    if (!codec || unsupported.includes(variant)) return [];
    return [{ codec: familyOfVariant(variant), profile: profileOf(codec), hw: hw[variant] ?? null }];
  });
  return { encoders, hw };
}
