// How this PC and the hub set up and end a session of live view. Fields that are not named here are dropped.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { issuePaths } from '../base/schema-problems';
import { crossRule, matching, wholeNumber } from '../base/schema-rules';
import { LIVE_VIEW_LIMITS } from './live-view-limits';
import {
  IceCandidatesSchema as candidates,
  IceServersSchema as iceServers,
  SdpSchema as sdp,
} from './live-view-signalling';
import {
  LIVE_VIEW_COUNTRY_PATTERN,
  LIVE_VIEW_VIEWER_LABEL_PATTERN,
  LiveViewSidSchema,
  RelayProtoSchema,
} from './live-view-values';
import {
  LIVE_VIEW_DESKTOP_STATES,
  LIVE_VIEW_END_REASONS,
  LIVE_VIEW_HUB_OPS,
  LIVE_VIEW_MODES,
  LIVE_VIEW_RESTART_REASONS,
  normalizeLiveViewEndReason,
} from './live-view-vocabulary';

/**
 * `const Op` keeps the literal type of the name. Without it `op` would widen to string, and
 * neither narrowing on `op` nor the `Extract` for the start frame would work.
 */
const frame = <const Op extends string, Fields extends v.ObjectEntries>(op: Op, fields: Fields) =>
  v.object({ v: v.literal(1), type: v.literal('live_view'), op: v.literal(op), sid: LiveViewSidSchema, ...fields });

const name = matching(HUB_NAME_PATTERN);
const mode = v.picklist(LIVE_VIEW_MODES);
/**
 * Starts at 1, so 0 is refused. Only offers and candidates from the hub carry it.
 */
const seq = wholeNumber(1, LIVE_VIEW_LIMITS.seqMax);
/**
 * Nullable but not optional: the key must be there, even when its value is null.
 */
const viewerLabel = v.nullable(matching(LIVE_VIEW_VIEWER_LABEL_PATTERN));

/**
 * `op` picks the one shape that a frame is checked against. In an end frame the length is tested
 * before the reason is normalized, so an unfamiliar reason of up to 64 characters passes, while a
 * longer one makes the whole frame invalid.
 */
export const LiveViewHubFrameSchema = v.variant('op', [
  frame('start', {
    account: name,
    service: name,
    mode,
    viewer: v.object({
      ua_family: viewerLabel,
      os: viewerLabel,
      country: v.nullable(matching(LIVE_VIEW_COUNTRY_PATTERN)),
      new_browser: v.boolean(),
      /** Checked by the session, which can answer a bad one. */
      member: v.optional(v.unknown()),
    }),
    expires_at: DateTimeSchema,
    lease_until: DateTimeSchema,
    idle_s: wholeNumber(LIVE_VIEW_LIMITS.idleMinS, LIVE_VIEW_LIMITS.idleMaxS),
    ice_servers: iceServers,
    redeliver: v.boolean(),
    resume: v.boolean(),
  }),
  frame('offer', { seq, sdp, restart: v.boolean() }),
  frame('candidates', { seq, candidates, end: v.boolean() }),
  frame('lease', { lease_until: DateTimeSchema, expires_at: DateTimeSchema, ice_servers: v.optional(iceServers) }),
  frame('end', {
    // A session must end also for a reason that is newer than this application.
    reason: v.pipe(
      v.string(),
      v.maxLength(64),
      v.transform((reason) => normalizeLiveViewEndReason(reason)),
    ),
  }),
]);
export type LiveViewHubFrame = v.InferOutput<typeof LiveViewHubFrameSchema>;
export type LiveViewStartFrame = Extract<LiveViewHubFrame, { op: 'start' }>;

/**
 * Fields of a state frame are optional in the shape because the need for them depends on the
 * state; the rule after it asks for them where they are needed. A frame with state 'ended' and no
 * reason, for example, has the right shape but fails on `reason`.
 */
export const LiveViewDesktopFrameSchema = v.pipe(
  v.variant('op', [
    frame('state', {
      state: v.picklist(LIVE_VIEW_DESKTOP_STATES),
      mode: v.optional(mode),
      reason: v.optional(v.picklist(LIVE_VIEW_END_REASONS)),
      stats: v.optional(v.object({ path: v.picklist(['p2p', 'relay']), relay_proto: RelayProtoSchema })),
      account: v.optional(name),
      service: v.optional(name),
    }),
    frame('answer', { sdp }),
    frame('candidates', { candidates, end: v.boolean() }),
    frame('restart_request', { reason: v.picklist(LIVE_VIEW_RESTART_REASONS) }),
  ]),
  crossRule((sent, report) => {
    if (sent.op !== 'state') return;
    const { state } = sent;
    if ((state === 'rejected' || state === 'ended') && !sent.reason) report(['reason'], 'wajib');
    // Whichever of the three is missing, the problem is reported once, under `account`.
    if (state === 'service_switched' && !(sent.account && sent.service && sent.mode)) report(['account'], 'wajib');
    if (state === 'connected' && !sent.stats) report(['stats'], 'wajib');
  }),
);
export type LiveViewDesktopFrame = v.InferOutput<typeof LiveViewDesktopFrameSchema>;

export type LiveViewRefusal = { reason: 'too_large' | 'unknown_op' | 'invalid'; detail: string };

/**
 * Tests run from cheap to costly: size, then `op`, then the whole schema. The frame returned is
 * the schema's output and not `raw`, so it has the normalized end reason and none of the unnamed
 * fields. A caller that leaves out `rawBytes` gets no size check, since 0 is below the limit.
 */
export function parseLiveViewHubFrame(
  raw: Record<string, unknown>,
  rawBytes = 0,
): { ok: true; frame: LiveViewHubFrame } | ({ ok: false } & LiveViewRefusal) {
  // Exactly 65,536 bytes still pass; 65,537 do not.
  if (rawBytes > LIVE_VIEW_LIMITS.frameMaxBytes) return { ok: false, reason: 'too_large', detail: `${rawBytes} byte` };
  const { op } = raw;
  // Tells an operation that this application does not know from a malformed frame. An `op` that is
  // missing or not a string goes on to the schema and comes back as 'invalid'.
  if (typeof op === 'string' && !LIVE_VIEW_HUB_OPS.some((known) => known === op)) {
    // The text comes from outside and may be long, so only its first 32 characters go into the
    // detail.
    return { ok: false, reason: 'unknown_op', detail: op.slice(0, 32) };
  }
  const read = v.safeParse(LiveViewHubFrameSchema, raw);
  return read.success ? { ok: true, frame: read.output } : { ok: false, reason: 'invalid', detail: issuePaths(read) };
}
