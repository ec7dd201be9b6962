// How this PC and the hub set up and end a session of live view. Fields that are not named here are dropped.
import * as v from 'valibot';
import { DateTimeSchema } from '../base/date-time';
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { issuePaths } from '../base/schema-problems';
import { crossRule, matching, wholeNumber } from '../base/schema-rules';
import { IceCandidateSchema } from './live-view-desktop-message';
import { LIVE_VIEW_LIMITS } from './live-view-limits';
import { LiveViewSidSchema, RelayProtoSchema } from './live-view-values';
import {
  LIVE_VIEW_DESKTOP_STATES,
  LIVE_VIEW_END_REASONS,
  LIVE_VIEW_HUB_OPS,
  LIVE_VIEW_MODES,
  LIVE_VIEW_RESTART_REASONS,
} from './live-view-vocabulary';

const frame = <const Op extends string, Fields extends v.ObjectEntries>(op: Op, fields: Fields) =>
  v.object({ v: v.literal(1), type: v.literal('live_view'), op: v.literal(op), sid: LiveViewSidSchema, ...fields });
const list = <Item extends v.GenericSchema>(item: Item, min: number, max: number) =>
  v.pipe(v.array(item), v.minLength(min), v.maxLength(max));

const name = matching(HUB_NAME_PATTERN);
const mode = v.picklist(LIVE_VIEW_MODES);
const seq = wholeNumber(1, 100_000);
const sdp = v.pipe(v.string(), v.minLength(10), v.maxLength(32_768), v.startsWith('v=0\r\n'), v.excludes('\0'));
const candidates = list(v.object(IceCandidateSchema.entries), 0, 32);
const login = v.optional(matching(/^[!-~]{1,256}$/));
const iceAddress = matching(/^(?:stun|turns?):[A-Za-z0-9.[\]:-]{1,200}(?:\?transport=(?:udp|tcp))?$/);
const iceServers = list(v.object({ urls: list(iceAddress, 1, 6), username: login, credential: login }), 1, 8);
const viewerLabel = v.nullable(matching(/^[A-Za-z0-9 ._-]{1,32}$/));

export const LiveViewHubFrameSchema = v.variant('op', [
  frame('start', {
    account: name,
    service: name,
    mode,
    viewer: v.object({
      ua_family: viewerLabel,
      os: viewerLabel,
      country: v.nullable(matching(/^[A-Z]{2}$/)),
      new_browser: v.boolean(),
      /** Checked by the session, which can answer a bad one. */
      member: v.optional(v.unknown()),
    }),
    expires_at: DateTimeSchema,
    lease_until: DateTimeSchema,
    idle_s: wholeNumber(300, 3_600),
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
      v.transform((reason) => LIVE_VIEW_END_REASONS.find((known) => known === reason) ?? 'error'),
    ),
  }),
]);
export type LiveViewHubFrame = v.InferOutput<typeof LiveViewHubFrameSchema>;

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
    if (state === 'service_switched' && !(sent.account && sent.service && sent.mode)) report(['account'], 'wajib');
    if (state === 'connected' && !sent.stats) report(['stats'], 'wajib');
  }),
);
export type LiveViewDesktopFrame = v.InferOutput<typeof LiveViewDesktopFrameSchema>;

export type LiveViewRefusal = { reason: 'too_large' | 'unknown_op' | 'invalid'; detail: string };

export function parseLiveViewHubFrame(
  raw: Record<string, unknown>,
  rawBytes = 0,
): { ok: true; frame: LiveViewHubFrame } | ({ ok: false } & LiveViewRefusal) {
  if (rawBytes > LIVE_VIEW_LIMITS.frameMaxBytes) return { ok: false, reason: 'too_large', detail: `${rawBytes} byte` };
  const { op } = raw;
  if (typeof op === 'string' && !LIVE_VIEW_HUB_OPS.some((known) => known === op)) {
    return { ok: false, reason: 'unknown_op', detail: op.slice(0, 32) };
  }
  const read = v.safeParse(LiveViewHubFrameSchema, raw);
  return read.success ? { ok: true, frame: read.output } : { ok: false, reason: 'invalid', detail: issuePaths(read) };
}
