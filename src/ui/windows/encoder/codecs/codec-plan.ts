// Which codecs the answer names, and in which order.
import { attempt } from '../../../../shared/base/attempt';
import {
  type CodecVariant,
  classicKeyOf,
  codecIdentityKey,
  codecKindOf,
  codecVariantOf,
  familyOf,
  findMatchingCapability,
  isBaselineH264,
  TAIL_KINDS,
} from './codec-variants';

export type CodecPlan = {
  prefs: RTCRtpCodec[];
  /** The viewer offered nothing that this PC can send. */
  fallback: boolean;
  /** What the classic profile sends. */
  classicFirst: RTCRtpCodec | null;
};
type Codecs = readonly RTCRtpCodec[];

const withoutTail = (codecs: Codecs) => codecs.filter((codec) => familyOf(codec) !== null);
const withTail = (codecs: Codecs, capabilities: Codecs) =>
  codecs.length === 0
    ? []
    : [
        ...new Set(codecs),
        ...TAIL_KINDS.flatMap((kind) => capabilities.filter((known) => codecKindOf(known) === kind)),
      ];

/** In the viewer's order; H.264 only in the form that every device decodes. */
export function classicCodecPlan(offered: Codecs, capabilities: Codecs): CodecPlan {
  const keyOf = (codec: RTCRtpCodec) => `${familyOf(codec)}/${codec.clockRate}/${classicKeyOf(codec)}`;
  const matched = withoutTail(offered)
    .filter((codec) => familyOf(codec) !== 'h264' || isBaselineH264(codec))
    .flatMap((codec) => capabilities.find((known) => keyOf(known) === keyOf(codec)) ?? []);
  const fallback = matched.length === 0;
  const main = fallback ? capabilities.filter((known) => familyOf(known) === 'vp8').slice(0, 1) : matched;
  return { prefs: withTail(main, capabilities), fallback, classicFirst: matched[0] ?? null };
}

/** Keeps every variant that both sides have, so that the codec can change later without a new offer. */
export function v2CodecPlan(offered: Codecs, capabilities: Codecs, order: readonly CodecVariant[] | null): CodecPlan {
  const classic = classicCodecPlan(offered, capabilities);
  const main = withoutTail(classic.prefs);
  const variants = offered
    .filter(codecIdentityKey)
    .flatMap((codec) => findMatchingCapability(capabilities, codec) ?? []);
  const placeOf = (codec: RTCRtpCodec) => {
    const place = order?.indexOf(codecVariantOf(codec)!) ?? -1;
    return place < 0 ? Number.MAX_SAFE_INTEGER : place;
  };
  const all = order ? [...variants.toSorted((a, b) => placeOf(a) - placeOf(b)), ...main] : [...main, ...variants];
  return { ...classic, prefs: withTail(all, capabilities), fallback: classic.fallback && variants.length === 0 };
}

/** False when the browser takes them neither with nor without the codecs that repair. */
export function applyCodecPreferences(transceiver: RTCRtpTransceiver, { prefs }: CodecPlan): boolean {
  const takes = (codecs: RTCRtpCodec[]) =>
    attempt(
      () => transceiver.setCodecPreferences(codecs),
      () => false,
    ) !== false;
  return prefs.length > 0 && [prefs, withoutTail(prefs)].some(takes);
}
