// The viewer's hand in the page: the page's guard, and whether input passes now.
import { attempt } from '../../../../shared/base/attempt';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { CopyOutcome, RemoteInputMessage } from '../input/contract';
import { createPageNotices } from './page-notices';
import type { LiveViewSessionDeps } from './session-deps';
import { isAuthorized, type Writes } from './session-record';
import { type InputFacts, type InputPlan, remoteInputPlan } from './session-rules';
import type { TellViewer } from './viewer-channel';
import { inputPolicyFor } from './viewer-rights';

type Deps = Pick<LiveViewSessionDeps, 'createInput' | 'views' | 'policy' | 'team' | 'newId' | 'now' | 'timers' | 'log'>;
type Parts = { tell: TellViewer; onPlanChange: () => void };

/** The picture needs to get there, and a person to look at it. */
const SEEN_AFTER_MS = 500;

export function createControl(deps: Deps, session: Writes<'inputPlan'>, { tell, onPlanChange }: Parts) {
  const { views, policy, now, timers, log } = deps;
  const { sid } = session;
  const hooks = createPageNotices(deps, tell);
  const input = deps.createInput({
    sid,
    serviceId: () => (session.ended ? null : session.account),
    inputState() {
      plan(); // a click that still waits would take the chat away from somebody who has just begun to type
      return session.inputPlan.state;
    },
    answerCopy,
    onRefused() {
      loseTurn();
      plan();
    },
  });
  /** The service whose page is guarded. */
  let guarded: string | null = null;
  /** What the viewer could do until now. */
  let before: InputPlan['state'] = 'off';
  let awaitsClick = false;
  /** Before that, the viewer could not know that a click is due. */
  let clickDueMs = 0;

  function answerCopy(outcome: CopyOutcome): boolean {
    if (tell({ t: 'copy_result', ...('text' in outcome ? { s: outcome.text } : outcome) })) return true;
    tell({ t: 'copy_result', error: 'too_long' });
    return false;
  }

  function facts(): InputFacts {
    const sinceLocalMs = now() - (views.lastLocalInputAt(session.account) ?? -Infinity);
    return {
      remotePaused: session.remotePaused,
      automatedBy: policy.automatedBy(session.account),
      localActive: sinceLocalMs >= 0 && sinceLocalMs < LIVE_VIEW_LIMITS.localPriorityMs,
      inputPolicy: inputPolicyFor(deps, session),
      awaitsClick,
    };
  }

  /**
   * The rest of a sentence must not follow when its beginning was lost, nor a message when the click was lost that
   * would have opened its chat. And what the viewer still holds down would stay down.
   */
  function loseTurn() {
    awaitsClick = true;
    input.letGo(session.account);
  }

  function followPlan() {
    const { state } = session.inputPlan;
    if (state === before) return;
    if (before === 'on' || state === 'paused') loseTurn();
    if (state === 'on' && awaitsClick) clickDueMs = timers.monotonicMs() + SEEN_AFTER_MS;
    before = state;
  }

  /** The next evaluation could be too late. */
  function plan() {
    if (session.inputPlan.state === 'off') return;
    const next = remoteInputPlan(facts());
    if (next.reason === session.inputPlan.reason) return;
    session.inputPlan = next;
    followPlan();
    onPlanChange();
  }

  /** After an interruption, only a click into the new picture counts. Pointing and scrolling may go on. */
  function isMeantForNow(message: RemoteInputMessage): boolean {
    if (!awaitsClick || message.t === 'w' || (message.t === 'm' && message.a === 'move')) return true;
    const isClick = message.t === 'm' && message.a === 'down' && message.b === 'left';
    if (!isClick || timers.monotonicMs() < clickDueMs) return false;
    awaitsClick = false;
    plan();
    return true;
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
      plan();
      return session.inputPlan.state !== 'on' || !isMeantForNow(message) || input.apply(message);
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
