// What all parts of one session know about it. What only one part needs stays inside that part. A part reads all of it,
// and its signature names what it writes.
import type { LiveViewStartFrame } from '../../../../shared/sharing/live-view-frames';
import type { LiveViewViewport } from '../../../../shared/sharing/live-view-geometry';
import type { ViewerMember } from '../../../../shared/sharing/live-view-member';
import type { LiveViewSessionInfo } from '../../../../shared/sharing/live-view-status';
import type { LiveViewPath, LiveViewRelayProto } from '../../../../shared/sharing/live-view-values';
import type { LiveViewPrefsMessage } from '../../../../shared/sharing/live-view-viewer-message';
import {
  type LiveViewFeature,
  type LiveViewMode,
  liveViewSessionFeatures,
} from '../../../../shared/sharing/live-view-vocabulary';
import { type Deadlines, localDeadlines } from './deadlines';
import type { InputPlan, VideoPlan } from './session-rules';

/** Times are milliseconds of the time of day. */
export type LiveViewSession = {
  readonly sid: string;
  readonly startedAt: number;
  readonly viewer: LiveViewSessionInfo['viewer'];
  /** Null: the owner. */
  readonly member: ViewerMember | null;
  readonly requestedMode: LiveViewMode;
  readonly idleMs: number;
  readonly profileMax: 'classic' | 'v2';

  /** The id of the service that is shown. */
  account: string;
  serviceType: string;
  mode: LiveViewMode;
  /** Since the viewer chose another service, until its picture is there. */
  switchingSince: number | null;
  videoPlan: VideoPlan;
  inputPlan: InputPlan;
  /** The person at this computer has paused the viewer's input. */
  remotePaused: boolean;

  state: LiveViewSessionInfo['state'];
  ended: boolean;
  deadlines: Deadlines;
  /** The session code. */
  sas: string | null;
  /** Null until it is asked for. While one is checked, or its delay runs, no other is taken. */
  pin: { askedAt: number; isChecking: boolean } | null;
  path: LiveViewPath;
  relayProto: LiveViewRelayProto;

  features: LiveViewFeature[];
  prefs: LiveViewPrefsMessage | null;
  viewport: LiveViewViewport | null;
  hiddenSince: number | null;
  lastViewerInputAt: number;
  idleWarnedAt: number | null;
};

export type SessionFacts = Readonly<LiveViewSession>;
/** For a part that also writes these fields. */
export type Writes<Field extends keyof LiveViewSession> = SessionFacts & Pick<LiveViewSession, Field>;

export type Admission = { frame: LiveViewStartFrame; mode: LiveViewMode; member: ViewerMember | null };

export const newSessionRecord = (
  { frame, mode, member }: Admission,
  compat: boolean,
  now: number,
): LiveViewSession => ({
  sid: frame.sid,
  startedAt: now,
  viewer: {
    uaFamily: frame.viewer.ua_family,
    os: frame.viewer.os,
    country: frame.viewer.country,
    newBrowser: frame.viewer.new_browser,
  },
  member,
  requestedMode: frame.mode,
  idleMs: frame.idle_s * 1_000,
  profileMax: compat ? 'classic' : 'v2',
  account: frame.account,
  serviceType: frame.service,
  mode,
  switchingSince: null,
  videoPlan: { kind: 'none' },
  inputPlan: { state: 'off', reason: 'not_authorized' },
  remotePaused: false,
  state: 'ready',
  ended: false,
  deadlines: localDeadlines(frame, now),
  sas: null,
  pin: null,
  path: null,
  relayProto: null,
  features: liveViewSessionFeatures({ compat }),
  prefs: null,
  viewport: null,
  hiddenSince: null,
  lastViewerInputAt: now,
  idleWarnedAt: null,
});

export const isAuthorized = (session: SessionFacts) => session.state === 'authorized' && !session.ended;
export const isoTime = (at: number) => new Date(at).toISOString();

/** The viewer is still there. */
export function noteActivity(session: Writes<'lastViewerInputAt' | 'idleWarnedAt'>, now: number) {
  session.lastViewerInputAt = now;
  session.idleWarnedAt = null;
}
