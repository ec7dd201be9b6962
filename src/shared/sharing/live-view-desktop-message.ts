// What this PC says to a remote viewer, over the data channel between them.
import * as v from 'valibot';
import { LIVE_VIEW_INPUT_POLICIES } from '../app/settings';
import { DateTimeSchema } from '../base/date-time';
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { hasRepeats, matching, numberWithin, wholeNumber } from '../base/schema-rules';
import { utf8Bytes } from '../base/utf8-length';
import { LIVE_VIEW_LIMITS } from './live-view-limits';
import { IceCandidateSchema, isLiveViewHostIpCandidate, LIVE_VIEW_ICE_UFRAG_PATTERN } from './live-view-signalling';
import {
  LIVE_VIEW_ENC_IMPL_PATTERN,
  LIVE_VIEW_ENC_PROFILE_PATTERN,
  LIVE_VIEW_V2_TIER_PATTERN,
  LimitationSchema,
  PathSchema,
  RelayProtoSchema,
} from './live-view-values';
import {
  LIVE_VIEW_CAND_TYPES,
  LIVE_VIEW_CODECS,
  LIVE_VIEW_END_REASONS,
  LIVE_VIEW_GPU_STATES,
  LIVE_VIEW_MODES,
  LIVE_VIEW_NOTICE_KINDS,
  LIVE_VIEW_V2_FEATURES,
} from './live-view-vocabulary';

/**
 * Counts UTF-16 units, not bytes: 40,000 times "é" passes here but takes 80,000 bytes, which is
 * why the encoded message is measured again.
 */
const text = (max: number) => v.pipe(v.string(), v.maxLength(max));

/**
 * Above this value a number can no longer hold every whole number exactly, so a counter would
 * become unreliable.
 */
const MAX_COUNT = Number.MAX_SAFE_INTEGER;
const MAX_SIDE = 16_384;
/**
 * Zero is allowed for a measured side; the maximum in the caps message has its own rule, which
 * starts at 1.
 */
const side = wholeNumber(0, MAX_SIDE);
const name = matching(HUB_NAME_PATTERN);
const mode = v.picklist(LIVE_VIEW_MODES);
const codec = v.picklist(LIVE_VIEW_CODECS);
const inputPolicy = v.picklist(LIVE_VIEW_INPUT_POLICIES);
/**
 * Two to 32 characters, the first a lower-case letter: "ab" passes, "a" and "2fa" do not. A
 * missing reason must be written as null.
 */
const reasonOrNull = v.nullable(matching(/^[a-z][a-z0-9_]{1,31}$/));
const encoderProfile = v.nullable(matching(LIVE_VIEW_ENC_PROFILE_PATTERN));
const attemptsLeft = wholeNumber(0, 5);
/**
 * Where this is optional the version is either absent or 2; any other number makes the message
 * invalid.
 */
const profileVersion = v.literal(2);
/**
 * The field may be absent and the list may be empty, but a name given twice fails.
 */
const features = v.optional(
  v.pipe(
    v.array(v.picklist(LIVE_VIEW_V2_FEATURES)),
    v.check((names) => !hasRepeats(names)),
  ),
);

/**
 * An unknown profile or hw is null, not undefined: JSON leaves out undefined fields, and the
 * strict object needs every key.
 */
export const LiveViewEncoderInfoSchema = v.strictObject({
  codec,
  profile: encoderProfile,
  hw: v.nullable(v.boolean()),
});
export type LiveViewEncoderInfo = v.InferOutput<typeof LiveViewEncoderInfoSchema>;

/**
 * The entries of this schema are spread into the second "stats" message below, so a field added
 * here becomes required there too. A name also used in the classic statistics would replace the
 * classic rule.
 */
export const LiveViewStatsV2Schema = v.strictObject({
  fps_src: v.nullable(numberWithin(0, 240)),
  w: v.nullable(side),
  h: v.nullable(side),
  tier: matching(LIVE_VIEW_V2_TIER_PATTERN),
  target: v.strictObject({ w: side, h: side, fps: numberWithin(0, 240), kbps: wholeNumber(0, 1_000_000) }),
  enc: v.strictObject({
    impl: v.nullable(matching(LIVE_VIEW_ENC_IMPL_PATTERN)),
    hw: v.nullable(v.boolean()),
    ms: v.nullable(numberWithin(0, 10_000)),
    profile: encoderProfile,
  }),
  pair: v.strictObject({
    local: v.nullable(v.picklist(LIVE_VIEW_CAND_TYPES)),
    remote: v.nullable(v.picklist(LIVE_VIEW_CAND_TYPES)),
    proto: v.nullable(v.picklist(['udp', 'tcp'])),
  }),
  avail_kbps: v.nullable(numberWithin(0, 10_000_000)),
  loss_pct: v.nullable(numberWithin(0, 100)),
  nack: wholeNumber(0, MAX_COUNT),
  pli: wholeNumber(0, MAX_COUNT),
});
export type LiveViewStatsV2 = v.InferOutput<typeof LiveViewStatsV2Schema>;

/**
 * A plain object of rules, not a schema, so that two strict messages can share it: one with just
 * these fields, and one with the version and the newer fields added.
 */
const classicStats = {
  t: v.literal('stats'),
  fps: numberWithin(0, 240),
  kbps: numberWithin(0, 1_000_000),
  codec: v.nullable(codec),
  path: PathSchema,
  relay_proto: RelayProtoSchema,
  rtt_ms: v.nullable(wholeNumber(0, 600_000)),
  limitation: LimitationSchema,
};

/**
 * The list of encoders may be empty. The source may have sides of 0, but the maximum needs at
 * least 1 for width, height and frame rate.
 */
export const LiveViewCapsMessageSchema = v.strictObject({
  t: v.literal('caps'),
  v: profileVersion,
  source: v.strictObject({ w: side, h: side, dpr: numberWithin(LIVE_VIEW_LIMITS.dprMin, LIVE_VIEW_LIMITS.dprMax) }),
  max: v.strictObject({ w: wholeNumber(1, MAX_SIDE), h: wholeNumber(1, MAX_SIDE), fps: wholeNumber(1, 240) }),
  gpu: v.picklist(LIVE_VIEW_GPU_STATES),
  encoders: v.pipe(v.array(LiveViewEncoderInfoSchema), v.maxLength(8)),
  input_policy: inputPolicy,
  lan_direct: v.boolean(),
  relay_cap_kbps: wholeNumber(500, 20_000),
});

/**
 * Candidates must belong to the connection that ufrag names. One without a usernameFragment, or
 * with null, takes the ufrag of the message and passes; "efgh" under the ufrag "abcd" fails the
 * whole message. The minimum length is needed because every() is true for an empty list.
 */
export const LiveViewIceMessageSchema = v.pipe(
  v.strictObject({
    t: v.literal('ice'),
    ufrag: matching(LIVE_VIEW_ICE_UFRAG_PATTERN),
    candidates: v.pipe(v.array(IceCandidateSchema), v.minLength(1), v.maxLength(8)),
  }),
  v.check(({ ufrag, candidates }) =>
    candidates.every(
      ({ candidate, usernameFragment }) =>
        isLiveViewHostIpCandidate(candidate) && (usernameFragment ?? ufrag) === ufrag,
    ),
  ),
);

/**
 * The field t selects the rules, and two kinds have two entries each. A copy_result carries either
 * s or error; with both it fits neither entry, since strict objects refuse unlisted fields.
 * Statistics with the newer fields but without v: 2 fail in the same way, as do those with v: 2
 * and a field missing. A new kind of message has to be added here before it can be encoded.
 */
export const LiveViewDesktopMessageSchema = v.variant('t', [
  v.strictObject({
    t: v.literal('auth_required'),
    methods: v.strictTuple([v.literal('pin')]),
    attempts_left: attemptsLeft,
    locked_until: v.nullable(DateTimeSchema),
    v: v.optional(profileVersion),
    features,
  }),
  v.strictObject({ t: v.literal('auth_ok'), v: v.optional(profileVersion), features }),
  v.strictObject({ t: v.literal('auth_failed'), attempts_left: attemptsLeft }),
  v.strictObject({ t: v.literal('auth_locked'), until: DateTimeSchema }),
  v.strictObject({
    t: v.literal('status'),
    video: v.picklist(['live', 'neutral', 'paused']),
    reason: reasonOrNull,
    input: v.picklist(['on', 'off', 'paused']),
    input_reason: reasonOrNull,
    account: name,
    service: name,
    service_name: text(512),
    mode,
    view: v.strictObject({ w: wholeNumber(0, 100_000), h: wholeNumber(0, 100_000) }),
    sas: matching(/^\d{6}$/),
    input_policy: v.optional(inputPolicy),
    switching: v.optional(v.boolean()),
  }),
  v.strictObject({
    t: v.literal('services'),
    items: v.pipe(v.array(v.strictObject({ account: name, service: name, name: text(512), mode })), v.maxLength(100)),
  }),
  v.strictObject({ t: v.literal('idle_warning'), seconds: wholeNumber(1, 300) }),
  v.strictObject({ t: v.literal('copy_result'), s: text(40_000) }),
  v.strictObject({ t: v.literal('copy_result'), error: v.picklist(['empty', 'too_long', 'blocked']) }),
  v.strictObject({
    t: v.literal('open_url'),
    id: matching(/^[\w-]{1,64}$/),
    url: v.pipe(text(2_048), v.regex(/^https?:\/\/\S+$/i)),
    kind: v.picklist(['popup', 'external']),
  }),
  v.strictObject({
    t: v.literal('notice'),
    kind: v.picklist(LIVE_VIEW_NOTICE_KINDS),
    detail: v.optional(text(200)),
  }),
  v.strictObject(classicStats),
  v.strictObject({ ...classicStats, v: profileVersion, ...LiveViewStatsV2Schema.entries }),
  v.strictObject({ t: v.literal('pong'), ts: numberWithin(0, MAX_COUNT) }),
  v.strictObject({ t: v.literal('ended'), reason: v.picklist(LIVE_VIEW_END_REASONS) }),
  LiveViewCapsMessageSchema,
  LiveViewIceMessageSchema,
]);
/**
 * The type cannot express lengths, ranges, patterns or repeats, so a value that compiles may still
 * be refused when it is encoded.
 */
export type LiveViewDesktopMessage = v.InferOutput<typeof LiveViewDesktopMessageSchema>;

/** The text to send. Null when the message is not valid or too large for the channel: then nothing may be sent. */
export function encodeDesktopMessage(message: LiveViewDesktopMessage): string | null {
  // safeParse returns the failure as a value, so a bad message does not throw at the caller.
  const checked = v.safeParse(LiveViewDesktopMessageSchema, message);
  if (!checked.success) return null;
  const encoded = JSON.stringify(checked.output);
  // Measured after encoding because JSON adds bytes of its own: a quote or a line break inside a
  // text takes two. A message of exactly the limit is still sent.
  return utf8Bytes(encoded) <= LIVE_VIEW_LIMITS.dataChannelMessageMaxBytes ? encoded : null;
}
