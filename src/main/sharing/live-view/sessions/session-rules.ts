// What a session may do now: whether it ends, what its viewer sees, and whether their input passes.
import type { LiveViewInputPolicy } from '../../../../shared/app/settings';
import type { ServiceLiveView } from '../../../../shared/services/service';
import {
  effectiveLiveViewMode,
  type LiveViewEndReason,
  type LiveViewMode,
  type LiveViewNeutralReason,
} from '../../../../shared/sharing/live-view-vocabulary';

/**
 * Decides from plain facts, without side effects, what a session may do. globalEnd and serviceEnd
 * name a reason to end, decideStart joins them with the mode, and decideRunning begins with the
 * same decision and adds the video and input plans. The facts are passed in anew for each
 * decision, so nothing is remembered between two calls. In every chain of checks the first match
 * wins, so the order determines which reason is reported.
 */
export type LiveViewGlobalFacts = {
  signedIn: boolean;
  accountInactive: boolean;
  webControl: boolean;
  enabled: boolean;
  pinStoreOk: boolean;
  pinSet: boolean;
  pinLocked: boolean;
  versionUnsupported: boolean;
  appLocked: boolean;
  allowWhileLocked: boolean;
  privacyActive: boolean;
};
/**
 * All but serviceLocked can end a session; a locked service only hides the picture and stops the
 * input.
 */
export type LiveViewServiceFacts = {
  exists: boolean;
  enabled: boolean;
  permission: ServiceLiveView;
  /** The signed-in account may not open this computer's services. */
  creationBlocked: boolean;
  transferOutgoing: boolean;
  serviceLocked: boolean;
};
/**
 * 'none' shows as waking and 'error' as a service error; 'loading' matters only until the page is
 * captured.
 */
export type ViewState = 'none' | 'loading' | 'ready' | 'error';
export type InputFacts = {
  remotePaused: boolean;
  /** Who works in the page by commands. */
  automatedBy: 'ai' | 'dashboard' | null;
  localActive: boolean;
  inputPolicy: LiveViewInputPolicy;
  /** Input was stopped, and the viewer has not clicked into the picture since. */
  awaitsClick: boolean;
};
export type LiveViewRunFacts = InputFacts & {
  authorized: boolean;
  /**
   * What the viewer asked for, not what was granted last, so each decision applies the present
   * permission to the original request.
   */
  requestedMode: LiveViewMode;
  viewState: ViewState;
  /** The encoder has the service's present page. */
  captured: boolean;
  captureFailed: boolean;
  viewerHidden: boolean;
};

/**
 * 'none' sends no picture at all, while 'neutral' replaces the page with a screen that gives a
 * reason.
 */
export type VideoPlan = { kind: 'none' | 'live' | 'paused' } | { kind: 'neutral'; reason: LiveViewNeutralReason };
export type InputPlan =
  | { state: 'on'; reason: null | 'awaits_click' }
  | { state: 'paused'; reason: 'local_paused' | 'ai_busy' | 'dashboard_busy' | 'local_user_active' }
  | { state: 'off'; reason: 'not_authorized' | 'view_only' | 'neutral' };
/**
 * A null end marks the branch that has a mode, so callers test end before they read anything else.
 */
export type StartDecision = { end: LiveViewEndReason } | { end: null; mode: LiveViewMode };
export type RunningDecision =
  { end: LiveViewEndReason } | { end: null; mode: LiveViewMode; video: VideoPlan; input: InputPlan };

/**
 * Signed out with a locked PIN gives 'signed_out', not 'pin_locked'.
 */
export function globalEnd(facts: LiveViewGlobalFacts): LiveViewEndReason | null {
  if (!facts.signedIn) return 'signed_out';
  if (facts.accountInactive) return 'account_inactive';
  // Four different causes share one reason, so the viewer cannot tell a missing PIN from a switch
  // that is off.
  if (!facts.webControl || !facts.enabled || !facts.pinStoreOk || !facts.pinSet) return 'live_view_disabled';
  if (facts.pinLocked) return 'pin_locked';
  return facts.versionUnsupported ? 'update_required' : null;
}

/**
 * A disabled service that is also being transferred gives 'service_removed'.
 */
export function serviceEnd(facts: LiveViewServiceFacts): LiveViewEndReason | null {
  if (!facts.exists || !facts.enabled) return 'service_removed';
  if (facts.creationBlocked) return 'live_view_disabled';
  if (facts.transferOutgoing) return 'transfer_in_progress';
  return facts.permission === 'off' ? 'permission_revoked' : null;
}

export function decideStart(
  global: LiveViewGlobalFacts,
  service: LiveViewServiceFacts,
  requestedMode: LiveViewMode,
): StartDecision {
  // A reason that concerns the whole computer goes before one that concerns the service.
  const end = globalEnd(global) ?? serviceEnd(service);
  const mode = effectiveLiveViewMode(requestedMode, service.permission);
  // Even without a reason to end, a null mode means that the permission leaves nothing of the
  // request, and the session ends as revoked.
  return end === null && mode !== null ? { end, mode } : { end: end ?? 'permission_revoked' };
}

/**
 * The pause by the person at this computer outranks a command at work, and that outranks local
 * activity.
 */
export function remoteInputPlan(facts: InputFacts): InputPlan {
  const { remotePaused, automatedBy, localActive, inputPolicy, awaitsClick } = facts;
  if (remotePaused) return { state: 'paused', reason: 'local_paused' };
  // 'ai' becomes 'ai_busy' and 'dashboard' becomes 'dashboard_busy'. A new kind of automation
  // needs its own reason in InputPlan.
  if (automatedBy) return { state: 'paused', reason: `${automatedBy}_busy` };
  // Under any other policy, local activity does not hold up the viewer.
  if (localActive && inputPolicy === 'strict') return { state: 'paused', reason: 'local_user_active' };
  // Waiting for a click still counts as on; only the reason tells the two apart.
  return { state: 'on', reason: awaitsClick ? 'awaits_click' : null };
}

export function neutralReason(
  global: LiveViewGlobalFacts,
  service: LiveViewServiceFacts,
  run: LiveViewRunFacts,
): LiveViewNeutralReason | null {
  // allowWhileLocked lifts the app lock alone. The privacy screen and a locked service still hide
  // the page.
  if (global.appLocked && !global.allowWhileLocked) return 'app_locked';
  if (global.privacyActive) return 'privacy_screen';
  if (service.serviceLocked) return 'service_locked';
  if (run.viewState === 'error' || run.captureFailed) return 'service_error';
  if (run.viewState === 'none') return 'waking';
  // A page that loads again while it is captured stays visible, so moving from page to page does
  // not flash the loading screen.
  return run.viewState === 'loading' && !run.captured ? 'loading' : null;
}

export function decideRunning(
  global: LiveViewGlobalFacts,
  service: LiveViewServiceFacts,
  run: LiveViewRunFacts,
): RunningDecision {
  // Running sessions face the start checks at every decision, so a permission that is withdrawn
  // ends them too.
  const allowed = decideStart(global, service, run.requestedMode);
  if (allowed.end !== null) return allowed;
  // Before the PIN is proven there is not even a neutral screen, whose reason would tell something
  // about this computer.
  if (!run.authorized)
    return { ...allowed, video: { kind: 'none' }, input: { state: 'off', reason: 'not_authorized' } };
  const reason = neutralReason(global, service, run);
  // Neutral goes before paused: a hidden viewer of a locked service gets 'neutral', not 'paused'.
  const video: VideoPlan = reason ? { kind: 'neutral', reason } : { kind: run.viewerHidden ? 'paused' : 'live' };
  // 'view_only' is reported even while the screen is neutral, because input would stay off after
  // the picture returns.
  if (allowed.mode === 'view') return { ...allowed, video, input: { state: 'off', reason: 'view_only' } };
  // No input may reach a page that the viewer cannot see, so a neutral screen turns it off before
  // any pause is considered.
  return { ...allowed, video, input: reason ? { state: 'off', reason: 'neutral' } : remoteInputPlan(run) };
}
