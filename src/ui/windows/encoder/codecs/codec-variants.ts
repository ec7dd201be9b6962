// Tells video codecs apart, as offers, capabilities and statistics name them.
import { LIVE_VIEW_CODECS, type LiveViewCodec } from '../../../../shared/sharing/live-view-vocabulary';

export const LIVE_VIEW_CODEC_MIME = {
  av1: 'video/AV1',
  vp9: 'video/VP9',
  vp8: 'video/VP8',
  h264: 'video/H264',
} as const;
/** They repair a stream, and follow the real codecs in this order. */
export const TAIL_KINDS = ['rtx', 'red', 'ulpfec'] as const;

export const CODEC_VARIANTS = ['av1', 'h264-high', 'h264-main', 'h264-cb', 'vp9', 'vp8'] as const;
export type CodecVariant = (typeof CODEC_VARIANTS)[number];
/**
 * The part before the dash is the family, so 'h264-high' gives 'h264' and 'vp9' stays 'vp9'. New
 * variants must keep to this form.
 */
export const familyOfVariant = (variant: CodecVariant) => variant.split('-')[0] as LiveViewCodec;

type Named = { mimeType?: string; sdpFmtpLine?: string };

/**
 * Types are compared without regard to case, and a missing or unknown type gives 'other'.
 */
export const codecKindOf = ({ mimeType }: Named) =>
  [...LIVE_VIEW_CODECS, ...TAIL_KINDS].find((kind) => mimeType?.toLowerCase() === `video/${kind}`) ?? 'other';
export const familyOf = (codec: Named) => LIVE_VIEW_CODECS.find((family) => family === codecKindOf(codec)) ?? null;

export function parseFmtp({ sdpFmtpLine = '' }: Named): Map<string, string> {
  const parameters = new Map<string, string>();
  for (const part of sdpFmtpLine.split(';')) {
    const at = part.indexOf('=');
    // A part without an equals sign has at -1 and so gets an empty key, which is skipped. Names
    // are lowercased, but values keep their case, and the first of two equal names wins.
    const key = part.slice(0, Math.max(0, at)).trim().toLowerCase();
    if (key && !parameters.has(key)) parameters.set(key, part.slice(at + 1).trim());
  }
  return parameters;
}

/** From RFC 6184: the profile's number, then a mask for its constraints and what must be left of them. */
const H264_CLASSES = [
  ['cb', 0x42, 0x4f, 0x40],
  ['cb', 0x4d, 0x8f, 0x80],
  ['cb', 0x58, 0xcf, 0xc0],
  ['baseline', 0x42, 0x4f, 0x00],
  ['baseline', 0x58, 0xcf, 0x80],
  ['main', 0x4d, 0xaf, 0x00],
  ['high', 0x64, 0xff, 0x00],
  ['chigh', 0x64, 0xff, 0x0c],
] as const;
/**
 * Plain baseline has no variant and can therefore not be ranked. Constrained high shares a variant
 * with high, and codecIdentityKey tells the two apart again.
 */
const H264_VARIANTS = {
  cb: 'h264-cb',
  baseline: null,
  main: 'h264-main',
  high: 'h264-high',
  chigh: 'h264-high',
} as const;

export function h264ProfileClass(profileLevelId = '') {
  if (!/^[0-9a-f]{6}$/i.test(profileLevelId)) return null;
  const value = parseInt(profileLevelId, 16);
  // In 42e01f the profile is 0x42 and the constraints are 0xe0; masked with 0x4f they leave 0x40,
  // which is 'cb'. The last byte, the level, plays no part, and an unlisted combination gives
  // null.
  return H264_CLASSES.find(([, idc, mask, left]) => value >> 16 === idc && ((value >> 8) & mask) === left)?.[0] ?? null;
}

export const profileOf = (codec: Named) =>
  familyOf(codec) === 'h264' ? h264ProfileClass(parseFmtp(codec).get('profile-level-id')) : null;

/** What must be equal beside the name for the classic profile to take two codecs as one. */
export function classicKeyOf(codec: Named): string {
  // A parameter that is not given reads as '0', so VP9 without a profile-id equals VP9 with
  // profile-id=0.
  const read = (key: string, otherwise = '0') => parseFmtp(codec).get(key) ?? otherwise;
  const family = familyOf(codec);
  if (family === 'h264') return `${read('profile-level-id', '').toLowerCase()}/${read('packetization-mode')}`;
  return family === 'vp9' ? read('profile-id') : family === 'av1' ? read('profile') : '';
}

/**
 * This is an exact match that includes the level: 42e034 is also of class 'cb' but does not pass.
 */
export const isBaselineH264 = (codec: Named) => classicKeyOf(codec) === '42e01f/1';

/**
 * Null means that the codec is known but not usable as a variant: H.264 without packetization-mode
 * 1 or with an unmapped profile, and VP9 or AV1 with a profile other than 0. VP8 has no such
 * conditions.
 */
export function codecVariantOf(codec: Named): CodecVariant | null {
  const family = familyOf(codec);
  if (family === null || family === 'vp8') return family;
  if (family !== 'h264') return classicKeyOf(codec) === '0' ? family : null;
  const profile = profileOf(codec);
  return profile && parseFmtp(codec).get('packetization-mode') === '1' ? H264_VARIANTS[profile] : null;
}

export const variantsOf = (codecs: readonly Named[]) => [
  ...new Set(codecs.flatMap((codec) => codecVariantOf(codec) ?? [])),
];
export const capabilityOfVariant = (codecs: readonly RTCRtpCodec[], variant: CodecVariant) =>
  codecs.find((codec) => codecVariantOf(codec) === variant);

/**
 * The format line is compared as text, so the same parameters in another order count as different.
 * Two missing codecs count as the same.
 */
const describe = (codec?: RTCRtpCodec) =>
  codec && `${codec.mimeType.toLowerCase()}/${codec.clockRate}/${codec.sdpFmtpLine ?? ''}`;
export const isSameCodec = (one?: RTCRtpCodec, other?: RTCRtpCodec) => describe(one) === describe(other);

/** Equal for two descriptions of one codec, whatever their level or other parameters. */
export function codecIdentityKey(codec: RTCRtpCodec): string | null {
  const variant = codecVariantOf(codec);
  // The profile is part of the key because high and constrained high have the same variant. The
  // level is not, so an offer at one level matches a capability at another.
  return variant && `${variant}/${codec.clockRate}/${profileOf(codec)}`;
}

export function findMatchingCapability(capabilities: readonly RTCRtpCodec[], wanted: RTCRtpCodec) {
  const key = codecIdentityKey(wanted);
  // Codecs without a key, such as those that repair, have to match in their whole description. The
  // first match wins, and the result is undefined when there is none.
  return capabilities.find((known) => (key ? codecIdentityKey(known) === key : isSameCodec(known, wanted)));
}

/** As an encoding names its codec: without a payload type. */
export const codecDescriptor = ({ mimeType, clockRate, channels, sdpFmtpLine }: RTCRtpCodec): RTCRtpCodec => ({
  mimeType,
  clockRate,
  ...(channels !== undefined && { channels }),
  ...(sdpFmtpLine && { sdpFmtpLine }),
});
