// Holds a session against the facts of this moment, and carries out what follows from them.
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { Connection } from './connection';
import type { Control } from './control';
import { decideTimeout } from './deadlines';
import type { EncoderPrefsSender } from './encoder-prefs';
import type { HubReports } from './hub-reports';
import type { LanCandidates } from './lan-candidates';
import type { Picture } from './picture';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type LiveViewSession, type SessionLife } from './session-record';
import { decideRunning, type RunningDecision } from './session-rules';
import type { TellViewer } from './viewer-channel';
import { globalFactsFor, inputPolicyFor, serviceFactsFor } from './viewer-rights';
import type { ViewerUpdates } from './viewer-updates';

const { idleAskS, viewerHiddenPauseMs } = LIVE_VIEW_LIMITS;
const SWITCHING_MAX_MS = 15_000;
const SWITCH_SETTLING_NEUTRAL: readonly string[] = ['waking', 'loading'];

type Parts = {
  life: Pick<SessionLife, 'end'>;
  tell: TellViewer;
  hub: HubReports;
  connection: Connection;
  control: Control;
  picture: Picture;
  prefs: EncoderPrefsSender;
  updates: ViewerUpdates;
  lan: LanCandidates;
};

export function createEvaluation(deps: LiveViewSessionDeps, session: LiveViewSession, parts: Parts) {
  const { policy, team, effects, now, log } = deps;
  const { life, tell, hub, connection, control, picture, prefs, updates, lan } = parts;
  const { sid, member } = session;

  function decide(): RunningDecision {
    const { account, hiddenSince } = session;
    const end = decideTimeout(session, inputPolicyFor(deps, session), now()) ?? (member && team.gate(member.id));
    if (end) return { end };
    if (connection.lacksRelay()) return { end: 'error' };
    return decideRunning(globalFactsFor(deps, member), serviceFactsFor(deps, member, account), {
      ...control.facts(),
      authorized: isAuthorized(session),
      requestedMode: session.requestedMode,
      viewState: policy.viewState(account),
      captured: picture.isCaptured(),
      captureFailed: picture.hasFailed(),
      viewerHidden: hiddenSince !== null && now() - hiddenSince >= viewerHiddenPauseMs,
    });
  }

  function watchIdleness() {
    if (session.idleWarnedAt !== null) {
      if (now() - session.idleWarnedAt >= idleAskS * 1_000) life.end('idle');
    } else if (now() - session.lastViewerInputAt >= session.idleMs) {
      session.idleWarnedAt = now();
      tell({ t: 'idle_warning', seconds: idleAskS });
    }
  }

  function settleSwitch() {
    const { switchingSince, videoPlan } = session;
    const staysNeutral = videoPlan.kind === 'neutral' && !SWITCH_SETTLING_NEUTRAL.includes(videoPlan.reason);
    if (switchingSince !== null && (staysNeutral || now() - switchingSince >= SWITCHING_MAX_MS))
      session.switchingSince = null;
  }

  function evaluate() {
    const decision = decide();
    // The viewer whose PIN has caused the lock hears of it first.
    if (decision.end === 'pin_locked' && session.pinBusy) return;
    if (decision.end !== null) return life.end(decision.end);
    if (isAuthorized(session)) watchIdleness();
    if (session.ended) return;

    const isOtherMode = decision.mode !== session.mode;
    session.mode = decision.mode;
    session.videoPlan = decision.video;
    control.setPlan(decision.input);
    control.applyGuard();
    picture.applyPlan();
    connection.applyPolicy('policy');
    if (isOtherMode) {
      log.info('mode Tampilan Langsung berubah', { sid, mode: session.mode });
      hub.queueServiceSwitched();
    }
    settleSwitch();
    if (isAuthorized(session)) {
      picture.sendTarget();
      prefs.forward();
      updates.sendChanges();
      lan.flush();
    }
    effects.changed();
  }

  return () => {
    try {
      if (!session.ended) evaluate();
    } catch (err) {
      log.error('evaluasi kebijakan Tampilan Langsung gagal; sesi diakhiri', { sid, err });
      life.end('error');
    }
  };
}
