// Writes bitrate, frame rate and codec into the video sender, and learns what this browser refuses.
import { attempt, attemptAsync } from '../../../../shared/base/attempt';
import {
  type CodecVariant,
  capabilityOfVariant,
  codecDescriptor,
  codecVariantOf,
  findMatchingCapability,
  isSameCodec,
  variantsOf,
} from '../codecs/codec-variants';
import type { SessionContext } from '../session/session-context';

/**
 * Brings the video sender's first encoding in line with what `wanted` returns at the time of
 * writing. `scheduleParams` only marks the work and starts a pass if none is running; that pass
 * reads, changes and writes until no new request has come in. A refused write is tried again with
 * less in it. What the browser refused is remembered for later passes, as is whether it can switch
 * codecs by parameter.
 */
export type WantedEncoding = {
  values: Required<Pick<RTCRtpEncodingParameters, 'active' | 'maxBitrate' | 'maxFramerate' | 'scaleResolutionDownBy'>>;
  degradation: RTCDegradationPreference;
  /** Null: the classic profile's. */
  variant: CodecVariant | null;
};
export type SenderParameters = ReturnType<typeof createSenderParameters>;
type Encoding = RTCRtpEncodingParameters & { codec?: RTCRtpCodec };

const MAX_ATTEMPTS = 3;

export function createSenderParameters(session: SessionContext, wanted: () => WantedEncoding) {
  let pass: Promise<void> | null = null;
  let isDirty = false;
  let isDegradationRefused = false;
  /** Whether the browser lets an encoding name its codec. */
  let codecSwitch: 'unknown' | 'yes' | 'no' = 'unknown';
  let codecChangedAt = -Infinity;

  const read = () =>
    attempt(
      () => session.sender()?.getParameters(),
      () => undefined,
    );
  const namedCodec = () => (read()?.encodings[0] as Encoding | undefined)?.codec;

  function giveUpSwitching() {
    // Told once; further calls find 'no' and stay silent.
    if (codecSwitch !== 'no') session.error('codec_switch_unavailable');
    codecSwitch = 'no';
  }

  function chooseCodec(negotiated: readonly RTCRtpCodec[], variant: CodecVariant | null, current?: RTCRtpCodec) {
    // A variant that was not negotiated leaves the present codec, so no change is tried.
    if (variant) return capabilityOfVariant(negotiated, variant) ?? current;
    const classic = session.lastPlan()?.classicFirst;
    // An encoding that never named a codec sends the classic one already.
    return current && classic ? findMatchingCapability(negotiated, classic) : undefined;
  }

  async function applyOnce(sender: RTCRtpSender) {
    let leavesCodec = false;
    // Each attempt reads anew, because `setParameters` accepts only what the latest
    // `getParameters` returned. In the longest case the first attempt fails with the codec change,
    // the second without it, and the third without the degradation preference.
    for (let attempts = 0; attempts < MAX_ATTEMPTS; attempts++) {
      const parameters = read();
      if (!parameters) return session.error('set_parameters_failed');
      const encoding: Encoding | undefined = parameters.encodings[0];
      if (!encoding) return;
      const { values, degradation, variant } = wanted();
      if (variant && !parameters.codecs) giveUpSwitching();

      // The object is changed in place, so its text is kept first. If nothing differs, no write is
      // made.
      const before = JSON.stringify(parameters);
      const codec =
        leavesCodec || codecSwitch === 'no' ? encoding.codec : chooseCodec(parameters.codecs, variant, encoding.codec);
      const changesCodec = !isSameCodec(codec, encoding.codec);
      Object.assign(encoding, values, changesCodec && { codec: codec && codecDescriptor(codec) });
      if (!isDegradationRefused) parameters.degradationPreference = degradation;
      if (JSON.stringify(parameters) === before) return;

      if (
        (await attemptAsync(
          () => sender.setParameters(parameters),
          () => false,
        )) !== false
      ) {
        if (!changesCodec) return;
        codecChangedAt = session.env.timers.monotonicMs();
        // The first accepted change is checked by reading back, since a browser that does not know
        // the field may accept the call and drop the codec.
        if (codecSwitch !== 'unknown') return;
        if (namedCodec()) codecSwitch = 'yes';
        else giveUpSwitching();
        return;
      }
      if (changesCodec) {
        leavesCodec = true;
        // Once switching has worked, a refusal counts against this one change and not against the
        // ability.
        if (variant && codecSwitch === 'yes') session.error('codec_switch_failed');
        else giveUpSwitching();
      } else if (isDegradationRefused) break;
      else isDegradationRefused = true;
    }
    session.error('set_parameters_failed');
  }

  async function run(sender: RTCRtpSender) {
    while (isDirty && !session.isEnded()) {
      // Cleared before the write, so a request that arrives during it causes another round with
      // the newest values.
      isDirty = false;
      await applyOnce(sender);
    }
    // No await lies between the last look at `isDirty` and this line, so no request can slip in
    // between and be lost.
    pass = null;
  }

  function negotiatedVariants() {
    // Until the sender lists negotiated codecs, the plan's preferences stand in.
    const negotiated = variantsOf(read()?.codecs ?? []);
    return negotiated.length > 0 ? negotiated : variantsOf(session.lastPlan()?.prefs ?? []);
  }

  return Object.freeze({
    scheduleParams() {
      const sender = session.sender();
      if (!sender || session.isEnded()) return;
      isDirty = true;
      pass ??= run(sender);
    },
    // Resolves when the running pass is over, or at once if there is none.
    paramsIdle: async () => pass,
    negotiatedVariants,
    // If the encoding names no codec, the first negotiated variant is taken as the one being sent.
    currentVariant: () => codecVariantOf(namedCodec() ?? {}) ?? negotiatedVariants()[0] ?? null,
    codecSwitch: () => codecSwitch,
    lastCodecChangeAt: () => codecChangedAt,
    /** The browser took the codec, and sends another. */
    noteCodecIgnored() {
      codecSwitch = 'no';
      session.error('codec_switch_failed');
    },
  });
}
