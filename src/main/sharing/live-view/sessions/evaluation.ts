// What the facts of this moment mean for a session: whether it ends, and if not, what its viewer sees and may do.
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { decideTimeout } from './deadlines';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type SessionFacts } from './session-record';
import { decideRunning, type InputFacts, type RunningDecision } from './session-rules';
import { globalFactsFor, inputPolicyFor, serviceFactsFor } from './viewer-rights';

const { idleAskS, viewerHiddenPauseMs } = LIVE_VIEW_LIMITS;
const SWITCHING_MAX_MS = 15_000;
const SWITCH_SETTLING_NEUTRAL: readonly string[] = ['waking', 'loading'];

type Deps = Pick<LiveViewSessionDeps, 'policy' | 'team' | 'now'>;
/** What the parts of the session know. */
type PartFacts = InputFacts & { lacksRelay: boolean; captured: boolean; captureFailed: boolean };

export function decideNow(deps: Deps, session: SessionFacts, facts: PartFacts): RunningDecision {
  const { policy, team, now } = deps;
  const { account, member, hiddenSince, idleWarnedAt } = session;
  const end = decideTimeout(session, inputPolicyFor(deps, session), now()) ?? (member && team.gate(member.id));
  if (end) return { end };
  if (facts.lacksRelay) return { end: 'error' };
  const decision = decideRunning(globalFactsFor(deps, member), serviceFactsFor(deps, member, account), {
    ...facts,
    authorized: isAuthorized(session),
    requestedMode: session.requestedMode,
    viewState: policy.viewState(account),
    viewerHidden: hiddenSince !== null && now() - hiddenSince >= viewerHiddenPauseMs,
  });
  const hasIgnoredWarning = idleWarnedAt !== null && now() - idleWarnedAt >= idleAskS * 1_000;
  return decision.end === null && hasIgnoredWarning ? { end: 'idle' } : decision;
}

/** Whether nothing more is to come of a switch to another service. */
export function isSwitchOver({ switchingSince, videoPlan }: SessionFacts, now: number): boolean {
  const staysNeutral = videoPlan.kind === 'neutral' && !SWITCH_SETTLING_NEUTRAL.includes(videoPlan.reason);
  return switchingSince !== null && (staysNeutral || now - switchingSince >= SWITCHING_MAX_MS);
}
