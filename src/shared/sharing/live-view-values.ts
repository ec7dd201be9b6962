// Single values of live view that its requests, frames and messages check alike.
import * as v from 'valibot';
import { UUID_PATTERN } from '../base/identifiers';
import { hasRepeats, matching } from '../base/schema-rules';
import { LIVE_VIEW_CODECS, LIVE_VIEW_MAX_CODECS } from './live-view-vocabulary';

export const LIVE_VIEW_SID_PATTERN = UUID_PATTERN;
export const LIVE_VIEW_PIN_PATTERN = /^[0-9]{6,12}$/;
export const LIVE_VIEW_VIEWER_LABEL_PATTERN = /^[A-Za-z0-9 ._-]{1,32}$/;
export const LIVE_VIEW_COUNTRY_PATTERN = /^[A-Z]{2}$/;
export const LIVE_VIEW_V2_TIER_PATTERN = /^[a-z0-9_]{1,16}$/;
export const LIVE_VIEW_ENC_IMPL_PATTERN = /^[ -~]{1,64}$/;
export const LIVE_VIEW_ENC_PROFILE_PATTERN = /^[a-z0-9_-]{1,16}$/;

export const LiveViewPinSchema = matching(LIVE_VIEW_PIN_PATTERN);
/** The id of a session. */
export const LiveViewSidSchema = matching(LIVE_VIEW_SID_PATTERN);

/** The right to capture one view, once. */
export const EncTicketIdSchema = matching(/^[A-Za-z0-9_-]{8,64}$/);
/** States of a peer connection and of its data channel, as browsers call them. */
export const PcStateSchema = v.picklist(['new', 'connecting', 'connected', 'disconnected', 'failed', 'closed']);
export const DcStateSchema = v.nullable(v.picklist(['connecting', 'open', 'closing', 'closed']));
/** How the pictures travel, and by which protocol to the relay. */
export const PathSchema = v.nullable(v.picklist(['p2p', 'relay']));
export const RelayProtoSchema = v.nullable(v.picklist(['udp', 'tcp', 'tls']));
export const LimitationSchema = v.picklist(['none', 'cpu', 'bandwidth', 'other']);
export type LiveViewPath = v.InferOutput<typeof PathSchema>;
export type LiveViewRelayProto = v.InferOutput<typeof RelayProtoSchema>;
export type LiveViewLimitation = v.InferOutput<typeof LimitationSchema>;

export const namesEachCodecOnce = (records: ReadonlyArray<{ codec: string }>) =>
  !hasRepeats(records.map(({ codec }) => codec));

export const LiveViewCodecCapabilitySchema = v.object({
  codec: v.picklist(LIVE_VIEW_CODECS),
  smooth: v.boolean(),
  power_efficient: v.boolean(),
});
export type LiveViewCodecCapability = v.InferOutput<typeof LiveViewCodecCapabilitySchema>;

/** What this PC can encode. */
export const LiveViewCodecListSchema = v.pipe(
  v.array(LiveViewCodecCapabilitySchema),
  v.maxLength(LIVE_VIEW_MAX_CODECS),
  v.check((codecs) => namesEachCodecOnce(codecs)),
);
