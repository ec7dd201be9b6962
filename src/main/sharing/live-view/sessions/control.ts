// The viewer's hand in the page: the page's guard, and whether input passes now.
import { attempt } from '../../../../shared/base/attempt';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { CopyOutcome, RemoteInputMessage } from '../input/contract';
import { createPageNotices } from './page-notices';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type Writes } from './session-record';
import { type InputFacts, remoteInputPlan } from './session-rules';
import type { TellViewer } from './viewer-channel';
import { inputPolicyFor } from './viewer-rights';

type Deps = Pick<LiveViewSessionDeps, 'createInput' | 'views' | 'policy' | 'team' | 'newId' | 'now' | 'timers' | 'log'>;
type Parts = { tell: TellViewer; onPlanChange: () => void };

export function createControl(deps: Deps, session: Writes<'inputPlan'>, { tell, onPlanChange }: Parts) {
  const { views, policy, now, log } = deps;
  const { sid } = session;
  const hooks = createPageNotices(deps, tell);
  const input = deps.createInput({
    sid,
    serviceId: () => (session.ended ? null : session.account),
    inputState: () => session.inputPlan.state,
    answerCopy,
  });
  /** The service whose page is guarded. */
  let guarded: string | null = null;
  /** Whether the viewer's input passed until now. */
  let wasOn = false;

  function answerCopy(outcome: CopyOutcome): boolean {
    if (tell({ t: 'copy_result', ...('text' in outcome ? { s: outcome.text } : outcome) })) return true;
    tell({ t: 'copy_result', error: 'too_long' });
    return false;
  }

  function facts(): InputFacts {
    const sinceLocalMs = now() - (views.lastLocalInputAt(session.account) ?? -Infinity);
    return {
      remotePaused: session.remotePaused,
      aiBusy: policy.aiBusy(session.account),
      localActive: sinceLocalMs >= 0 && sinceLocalMs < LIVE_VIEW_LIMITS.localPriorityMs,
      inputPolicy: inputPolicyFor(deps, session),
    };
  }

  /** What the viewer still holds down when input stops would stay down. */
  function followPlan() {
    const isOn = session.inputPlan.state === 'on';
    if (wasOn && !isOn) input.letGo(session.account);
    wasOn = isOn;
  }

  function unguard() {
    const id = guarded;
    if (id === null) return;
    guarded = null;
    const warn = (err: unknown) => log.warn('penjaga kendali gagal dilepas', { sid, err });
    attempt(() => input.letGo(id), warn);
    attempt(() => views.setRemoteControl(id, null), warn);
  }

  return Object.freeze({
    facts,
    unguard,
    follow() {
      followPlan();
      const wanted = isAuthorized(session) && session.mode === 'control' ? session.account : null;
      if (wanted === guarded) return;
      unguard();
      guarded = wanted;
      if (wanted !== null) views.setRemoteControl(wanted, hooks);
    },

    /** False: more input waits than the page can take. */
    onInput(message: RemoteInputMessage): boolean {
      if (session.inputPlan.state === 'off') return true;
      // The next evaluation would be too late for somebody who has just begun to type here.
      const plan = remoteInputPlan(facts());
      if (plan.reason !== session.inputPlan.reason) {
        session.inputPlan = plan;
        followPlan();
        onPlanChange();
      }
      return session.inputPlan.state !== 'on' || input.apply(message);
    },

    onDialog(id: string, text: string) {
      if (id === guarded) hooks.notice('dialog_dismissed', text);
    },
    stop() {
      unguard();
      input.dispose();
    },
  });
}
