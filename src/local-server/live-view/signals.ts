// What the two ends of a session may tell each other through the hub. Fields that are not named here go no further.
import * as v from 'valibot';
import { LIVE_VIEW_LIMITS as LIMITS } from '../../shared/sharing/live-view-limits';
import type { IceServer } from '../../shared/sharing/live-view-signalling';
import {
  LIVE_VIEW_DESKTOP_STATES,
  LIVE_VIEW_END_REASONS,
  LIVE_VIEW_MODES,
  LIVE_VIEW_RESTART_REASONS,
  type LiveViewEndReason,
} from '../../shared/sharing/live-view-vocabulary';
import { listOf, matching, ServiceName, Uuid, whole } from '../frame/rules';

const sdp = v.pipe(v.string(), v.startsWith('v=0\r\n'), v.maxLength(LIMITS.sdpMaxBytes));
const seq = whole(1, LIMITS.seqMax);
/**
 * The candidate may be an empty string, which browsers use to mark the end of a round. Otherwise
 * it is printable ASCII after the prefix, so it cannot contain line breaks.
 */
const candidates = listOf(
  v.object({
    candidate: matching(/^(candidate:[ -~]{1,500})?$/),
    sdpMid: v.nullish(matching(/^[\w.-]{0,16}$/)),
    sdpMLineIndex: v.nullish(whole(0, 15)),
    usernameFragment: v.nullish(matching(/^[!-~]{0,256}$/)),
  }),
  LIMITS.candidatesPerFrame,
);

/**
 * `op` selects the rule, and valibot's `object` leaves out keys that a rule does not name. A sid
 * in the body is thus dropped: the session is the one in the path of the request. `seq` numbers
 * are asked of the viewer only.
 */
export const ViewerSignalRule = v.variant('op', [
  v.object({ op: v.literal('offer'), seq, sdp, restart: v.boolean() }),
  v.object({ op: v.literal('candidates'), seq, candidates, end: v.boolean() }),
]);
export type ViewerSignal = v.InferOutput<typeof ViewerSignalRule>;

/**
 * Here the sid is required, because one desktop link carries the frames of several sessions, for
 * instance while a second viewer has yet to prove a PIN. `mode`, `reason` and `account` are
 * optional, as a state may come without them.
 */
export const DesktopSignalRule = v.variant('op', [
  v.object({
    op: v.literal('state'),
    sid: Uuid,
    state: v.picklist(LIVE_VIEW_DESKTOP_STATES),
    mode: v.optional(v.picklist(LIVE_VIEW_MODES)),
    reason: v.optional(v.picklist(LIVE_VIEW_END_REASONS)),
    account: v.optional(ServiceName),
  }),
  v.object({ op: v.literal('answer'), sid: Uuid, sdp }),
  v.object({ op: v.literal('candidates'), sid: Uuid, candidates, end: v.boolean() }),
  v.object({ op: v.literal('restart_request'), sid: Uuid, reason: v.picklist(LIVE_VIEW_RESTART_REASONS) }),
]);
export type DesktopSignal = v.InferOutput<typeof DesktopSignalRule>;

/** One line of the viewer's stream. The first is `session`, the last is `end`. */
export type ViewerNews =
  | { op: 'session'; sid: string; iceServers: IceServer[]; worksThere: string | null }
  | DesktopSignal
  | { op: 'end'; reason: LiveViewEndReason };
