// Adds a chat account: the user allows a code in the browser, signed in there as the account to be added.

import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { HvChatAddFailure, HvChatAddFlowState, HvChatAddLogin } from '../../../shared/chat/hvchat-state';
import type { DeviceAuthStart } from '../../online/account/api/wire-formats';
import type { ApiResult } from '../../online/account/api-result';
import { createDeviceFlow, type DeviceFlowState } from '../../online/account/sign-in/device-flow';
import { pollStep, startFailure } from './add-failures';
import { isSameIdentity, type PrimaryIdentity } from './login-rules';
import type { LoginsContext } from './logins-context';
import { type ChatTokens, hasStatus } from './revocations';

export type CancelCause = 'user' | 'primary' | 'removed' | 'stop';
/** `relogin`: the slot of an account that signs in again. */
export type AddRun = { relogin: string | null; owner: PrimaryIdentity };
export type AddOutcome =
  { ok: true; slot: string } | { ok: false; error: HvChatAddFailure } | { ok: false; cancelled: true };
export type AddFlowDeps = {
  /** Of the application's own account. */
  accessToken: () => Promise<string | null>;
  isOffline: () => boolean;
  appOrigin: string;
  openBrowser: (address: string) => Promise<boolean>;
  /** Keeps the issued login, or ends it. Never throws. */
  complete: (tokens: ChatTokens, run: AddRun, isCurrent: () => boolean) => Promise<AddOutcome>;
  onAdded: (slot: string) => void;
};

export type AddFlowContext = Pick<
  LoginsContext,
  'api' | 'installId' | 'revocations' | 'changed' | 'timers' | 'now' | 'log'
>;

/**
 * Wraps the general device flow. `run` says for whom an attempt is made, `view` what the window
 * shows. Tokens that the flow delivers go through finish() to `complete`, which keeps or ends
 * them.
 */
export function createAddFlow(
  { api, installId, revocations, changed, timers, now, log }: AddFlowContext,
  deps: AddFlowDeps,
) {
  const { accessToken, isOffline, appOrigin, openBrowser, complete, onAdded } = deps;
  // Null when no attempt is under way. Its identity matters: finish() compares the object itself
  // to learn whether its attempt is still the current one.
  let run: AddRun | null = null;
  let view: HvChatAddFlowState | null = null;
  // Read by start() when the flow ends without a code, to tell the caller why.
  let lastCause: CancelCause = 'user';

  function show(next: HvChatAddFlowState | null) {
    view = next;
    changed();
  }

  function follow(state: DeviceFlowState<HvChatAddFailure>) {
    const relogin = run?.relogin ?? null;
    if (state.name === 'starting') show({ state: 'starting', relogin });
    if (state.name === 'polling') show({ state: 'polling', login: state.login, offline: state.offline, relogin });
    if (state.name === 'failed') fail(state.code);
  }

  function fail(error: HvChatAddFailure) {
    log.info('alur tambah akun berhenti', { reason: error });
    // Taken before `run` is cleared. Afterwards isRunning() is false, while the failed view stays
    // until the next cancel or start.
    const relogin = run?.relogin ?? null;
    run = null;
    show({ state: 'failed', error, relogin });
  }

  async function askForCode(): Promise<ApiResult<DeviceAuthStart>> {
    const token = await accessToken();
    // startFailure() makes "offline" of the first and "server" of the second.
    if (!token)
      return isOffline() ? { ok: false, kind: 'network', message: '' } : { ok: false, kind: 'bad_response', status: 0 };
    const first = await api.chatAccountStart(token);
    // After a 401 the token is asked for once more. The request is repeated only with a different
    // token, since the same one would be refused again.
    const next = hasStatus(first, 401) ? await accessToken() : null;
    return next && next !== token ? api.chatAccountStart(next) : first;
  }

  async function finish(tokens: ChatTokens) {
    const current = run!;
    // Compares objects, not contents, so a later attempt for the same slot does not pass for this
    // one.
    const isCurrent = () => run === current;
    show({ state: 'completing', relogin: current.relogin });
    const outcome = await complete(tokens, current, isCurrent);
    // An attempt that was cancelled or replaced meanwhile must not change the view of its
    // successor.
    if (isCurrent()) {
      if (outcome.ok) {
        run = null;
        show(null);
      } else if ('error' in outcome) fail(outcome.error);
      else cancel('primary');
    }
    // Outside the check above: once the login is kept, the account exists, even if the attempt was
    // cancelled at the last moment.
    if (outcome.ok) onAdded(outcome.slot);
  }

  const flow = createDeviceFlow<ChatTokens, HvChatAddFailure>(
    { timers, now, log },
    {
      askForCode,
      redeem: (deviceCode) => api.deviceAuthTokenChat(deviceCode, installId()),
      judgeStart: startFailure,
      judgePoll: pollStep,
      appOrigin,
      openBrowser,
      onState: follow,
      // The flow does not wait for this. It relies on `complete` to report failures as outcomes
      // and not to throw.
      onSuccess: ({ data }) => void finish(data),
      onLate: revocations.revokeDetached,
    },
  );

  function cancel(cause: CancelCause) {
    // Set before flow.cancel(), so that a start() still waiting for the flow finds the right
    // cause.
    lastCause = cause;
    run = null;
    flow.cancel();
    if (view) show(null);
  }

  async function start(next: AddRun): Promise<HvChatResult<HvChatAddLogin>> {
    run = next;
    const outcome = await flow.start();
    if (outcome.ok) return { ok: true, value: outcome.login };
    // No code means that the flow was cancelled. A change of the primary account then reads
    // "not_signed_in", other causes "access_denied".
    const detail = outcome.code ?? (lastCause === 'primary' ? 'not_signed_in' : 'access_denied');
    return { ok: false, error: 'forbidden', detail };
  }

  return Object.freeze({
    state: () => view,
    start,
    cancel,
    isRunning: () => run !== null,
    isFor: (slot: string) => run?.relogin === slot,
    // Without a run there is nothing to cancel, so it counts as owned by whoever is signed in.
    isOwnedBy: (primary: PrimaryIdentity | null) => run === null || isSameIdentity(run.owner, primary),
    /** Shows the code again when it is for the same account; null when the flow is busy with something else. */
    resume(relogin: string | null): Promise<HvChatResult<HvChatAddLogin>> | null {
      // With no run the left side is undefined, which differs from null, so asking for a new
      // account does not match by accident. start() gets the same run object again.
      return run?.relogin === relogin && flow.active() ? start(run) : null;
    },
  });
}
