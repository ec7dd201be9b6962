// What the one-way messages between the core and the encoder page carry.
import * as v from 'valibot';
import { listOf, matching, numberWithin, wholeNumber } from '../base/schema-rules';
import { LiveViewEncoderInfoSchema, LiveViewStatsV2Schema } from './live-view-desktop-message';
import type { EncoderEventChannel, EncoderSendChannel } from './live-view-encoder-channels';
import { LIVE_VIEW_LIMITS, LIVE_VIEW_V2 as V2 } from './live-view-limits';
import { type IceCandidate, IceCandidatesSchema, type IceServer, SdpSchema } from './live-view-signalling';
import {
  DcStateSchema,
  EncTicketIdSchema,
  LimitationSchema,
  LiveViewCodecListSchema,
  PathSchema,
  PcStateSchema,
  RelayProtoSchema,
  LiveViewSidSchema as sid,
} from './live-view-values';
import { LIVE_VIEW_CHANNELS, LiveViewDecodeHintsSchema } from './live-view-viewer-message';
import {
  LIVE_VIEW_CODECS,
  LIVE_VIEW_FITS,
  LIVE_VIEW_PAIR_KINDS,
  LIVE_VIEW_V2_QUALITIES,
  type LiveViewEndReason,
  type LiveViewGpuState,
  type LiveViewNeutralReason,
  type LiveViewQualityMode,
} from './live-view-vocabulary';

/**
 * Applies to either side, so that a portrait view may be as tall as a landscape one is wide.
 */
const targetSide = wholeNumber(2, V2.maxCaptureLong);
/**
 * The second step holds the shorter side to its own, lower limit, whichever side that is. 3840 by
 * 2160 and 2160 by 3840 both pass, while 2400 by 2400 fails although each side alone is in range.
 */
export const CaptureTargetSchema = v.pipe(
  v.object({ w: targetSide, h: targetSide, fps: numberWithin(1, V2.maxFps) }),
  v.check(({ w, h }) => Math.min(w, h) <= V2.maxCaptureShort),
);
export type CaptureTarget = v.InferOutput<typeof CaptureTargetSchema>;

/**
 * A relay cap that passes here is not yet the one in force: up to 20,000 is accepted, but
 * `liveViewEffectiveRelayCapKbps` brings anything above 6,000 down to 6,000. The frame rate and
 * the stats interval are picked from two values each, so a number in between is refused, not
 * rounded.
 */
export const EncoderPrefsSchema = v.object({
  quality: v.picklist(LIVE_VIEW_V2_QUALITIES),
  fit: v.picklist(LIVE_VIEW_FITS),
  maxFps: v.picklist([30, 60]),
  relayCapKbps: wholeNumber(V2.relayCapMinKbps, V2.relayCapMaxKbps),
  fastStart: v.boolean(),
  statsMs: v.picklist([V2.statsFastMs, V2.statsMs]),
  decode: LiveViewDecodeHintsSchema,
});
export type EncoderPrefs = v.InferOutput<typeof EncoderPrefsSchema>;

export type IceTransportPolicy = 'all' | 'relay';

/**
 * Holds the fields without `sid`, which `EncoderEvents` adds to every channel. That type looks up
 * each listed channel here, so a channel that is added to the list but not to this type does not
 * compile.
 */
type EventFields = {
  'liveViewEnc:start': {
    iceServers: readonly IceServer[];
    iceTransportPolicy: IceTransportPolicy;
    quality: LiveViewQualityMode;
    profile: 'classic' | 'v2';
    gpu: LiveViewGpuState;
  };
  'liveViewEnc:offer': { seq: number; sdp: string; restart: boolean };
  'liveViewEnc:candidates': { candidates: readonly IceCandidate[]; end: boolean };
  'liveViewEnc:capture': { ticketId: string; target?: CaptureTarget };
  'liveViewEnc:neutral': { reason: LiveViewNeutralReason };
  'liveViewEnc:quality': { mode: LiveViewQualityMode };
  'liveViewEnc:pause': { paused: boolean };
  'liveViewEnc:setConfiguration': { iceServers?: readonly IceServer[]; iceTransportPolicy: IceTransportPolicy };
  'liveViewEnc:dcSend': { data: string };
  'liveViewEnc:end': { reason: LiveViewEndReason };
  'liveViewEnc:prefs': EncoderPrefs;
  'liveViewEnc:target': CaptureTarget;
};
/** From the core to the page. */
export type EncoderEvents = { [Channel in EncoderEventChannel]: { sid: string } & EventFields[Channel] };

/**
 * Null and 0 both pass, so a reader of the stats must handle a size that is missing as well as one
 * that is zero.
 */
const frameSide = v.nullable(wholeNumber(0, 16_384));

/**
 * Strict objects refuse a report with an extra field, where `v.object` would drop the field and go
 * on. A new field must therefore be added here before the page sends it. `satisfies` demands a
 * schema for each send channel yet keeps the exact type of each one, from which `EncoderReports`
 * is derived. Note that `caps` has no `sid` and that the one in `error` may be null, so code that
 * handles every report cannot count on a session.
 */
export const LIVE_VIEW_ENC_SEND_SCHEMAS = {
  'liveViewEnc:caps': v.strictObject({
    codecs: LiveViewCodecListSchema,
    encoders: v.optional(listOf(LiveViewEncoderInfoSchema, 0, V2.encodersMax)),
  }),
  'liveViewEnc:answer': v.strictObject({ sid, sdp: SdpSchema }),
  'liveViewEnc:candidates': v.strictObject({ sid, candidates: IceCandidatesSchema, end: v.boolean() }),
  'liveViewEnc:state': v.strictObject({
    sid,
    connection: PcStateSchema,
    channels: v.strictObject({ input: DcStateSchema, move: DcStateSchema }),
    path: PathSchema,
    relayProto: RelayProtoSchema,
  }),
  'liveViewEnc:dc': v.strictObject({
    sid,
    channel: v.picklist(LIVE_VIEW_CHANNELS),
    data: v.pipe(v.string(), v.maxLength(LIVE_VIEW_LIMITS.dataChannelMessageMaxBytes)),
  }),
  'liveViewEnc:stats': v.strictObject({
    sid,
    fps: numberWithin(0, 240),
    kbps: numberWithin(0, 1_000_000),
    codec: v.nullable(v.picklist(LIVE_VIEW_CODECS)),
    path: PathSchema,
    relayProto: RelayProtoSchema,
    rttMs: v.nullable(wholeNumber(0, 600_000)),
    limitation: LimitationSchema,
    frameWidth: frameSide,
    frameHeight: frameSide,
    v2: v.optional(LiveViewStatsV2Schema),
    pairKind: v.optional(v.picklist(LIVE_VIEW_PAIR_KINDS)),
  }),
  'liveViewEnc:trackEnded': v.strictObject({
    sid,
    ticketId: v.nullable(EncTicketIdSchema),
    cause: v.picklist(['ended', 'muted']),
  }),
  'liveViewEnc:error': v.strictObject({ sid: v.nullable(sid), code: matching(/^[a-z][a-z0-9_]{1,47}$/) }),
} satisfies Record<EncoderSendChannel, v.GenericSchema>;

/** From the page to the core. */
export type EncoderReports = {
  /**
   * Taken from the schemas' output, so the types follow a change to a schema by themselves.
   */
  [Channel in EncoderSendChannel]: v.InferOutput<(typeof LIVE_VIEW_ENC_SEND_SCHEMAS)[Channel]>;
};
/** One report as two arguments: testing the channel tells the payload's type. */
export type EncoderReport = {
  /**
   * Builds one pair per channel and then joins the pairs into a union. A single tuple of all
   * channels and all payloads would let a channel go with the payload of another.
   */
  [Channel in EncoderSendChannel]: [channel: Channel, payload: EncoderReports[Channel]];
}[EncoderSendChannel];

/** The page's `hvLiveViewEnc`. */
export type EncoderBridge = {
  /**
   * The payload is unknown to the listener, which must narrow it before use; `EncoderEvents`
   * describes the shape but checks nothing at run time.
   */
  on(channel: EncoderEventChannel, listener: (payload: unknown) => void): () => void;
  /**
   * Spreading the union over the arguments makes the compiler check the payload against the
   * channel given with it.
   */
  send(...report: EncoderReport): void;
};
