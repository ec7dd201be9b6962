// Makes this computer the first device of the account, or its only one after the identity was started over.
import { attemptAsync } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import type { Logger } from '../../../base/logging/log';
import { BUSY, NOT_READY, UNAVAILABLE } from '../refusals';
import type { BetaAccess } from '../slot/beta-access';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';
import type { ChatIdentity } from './chat-identity';
import type { EngineStatus } from './engine-status';
import type { TokenDesk } from './token-desk';

type Enrolled = HvChatResult<EngineResult<'enroll.first'>>;
export type EnrolmentDeps = {
  core: AccountCore;
  state: Pick<SlotState, 'read'>;
  tokens: TokenDesk;
  identity: Pick<ChatIdentity, 'isStale' | 'afterAccountMismatch'>;
  status: Pick<EngineStatus, 'becomeEnrolled'>;
  beta: Pick<BetaAccess, 'betaDenied'>;
  log: Logger;
};

/**
 * Keyed by the detail of a forbidden answer. Two server reasons, a wrong code and a used one,
 * become the same error, as the user needs another code in both cases.
 */
const REFUSALS: Readonly<Record<string, Omit<HvChatFailure, 'ok'>>> = {
  chat_display_name_required: { error: 'display_name_required' },
  invalid_code: { error: 'reset_code_invalid' },
  token_reused: { error: 'reset_code_invalid' }, // the code was used before
  chat_reset_not_ready: { error: 'reset_not_ready' },
  email_required: { error: 'email_required' },
  account_suspended: { error: 'suspended', detail: 'account_suspended' },
  chat_beta_required: { error: 'beta_required' },
};

/** The server's reasons come back through the engine. */
export function classifyEnrolment(failure: HvChatFailure): HvChatFailure {
  const { error, detail = '' } = failure;
  // hasOwn keeps a detail such as 'constructor' from finding an inherited property. Thus forbidden
  // with 'token_reused' becomes reset_code_invalid, while forbidden with a detail not in the table
  // goes back unchanged.
  const known = error === 'forbidden' && Object.hasOwn(REFUSALS, detail) ? REFUSALS[detail] : undefined;
  return known ? { ok: false, ...known } : failure;
}

/** Another account's database or token: the chat id has to be looked at. */
export const isAccountMismatch = ({ error, detail }: HvChatFailure) =>
  error === 'identity_mismatch' || detail === 'token_account';

/**
 * Both public methods open a token grant and run register inside it, since the engine asks the
 * token desk for its special token while the call is under way. A success goes through finish; a
 * refusal decides which kept token is dropped.
 */
export function createEnrolment({ core, state, tokens, identity, status, beta, log }: EnrolmentDeps) {
  async function finish(deviceId: string) {
    // Comes before the host check, so the tokens made for the old state go even when the engine
    // has stopped meanwhile.
    tokens.forgetAll();
    const { host } = core;
    if (!host || core.isCancelled) return;
    // Must precede becomeEnrolled, which returns at once while isEnded is true.
    core.isEnded = false; // an identity may be started over after the old one ended
    // An error here is logged and not passed on: the engine has already registered the device, so
    // register still reports success.
    await attemptAsync(
      () => status.becomeEnrolled(host, deviceId, true),
      (error) => log.warn('HV Chat gagal memuat sesudah pendaftaran', { err: errName(error) }),
    );
  }

  async function register(
    method: 'enroll.first' | 'identity.reset',
    label: string,
    mayGoOn: () => boolean,
  ): Promise<Enrolled> {
    // The scope under which the token desk keeps the token for this method; forget needs the same
    // one.
    const scope = method === 'enroll.first' ? 'chat.enroll' : 'chat.reset';
    if (await identity.isStale()) return NOT_READY;
    // Asked again because isStale is awaited, and the phase or the account may have changed
    // meanwhile.
    if (!mayGoOn()) return UNAVAILABLE;
    const answer = await core.ask(method, { label });
    if (answer.ok) {
      await finish(answer.value.device_id);
      return answer;
    }
    // Comes before classifying, because a mismatch is settled by looking at the chat id. The
    // callback lets that step drop the kept token.
    if (isAccountMismatch(answer)) return identity.afterAccountMismatch(() => tokens.forget(scope));
    const failure = classifyEnrolment(answer);
    // A kept token would be handed out again on the next try, so one that was refused is dropped.
    // The detail is taken from the raw answer, as classifying may have replaced it.
    if (failure.error === 'reset_code_invalid' || answer.detail?.startsWith('token_')) tokens.forget(scope);
    if (failure.error === 'beta_required') beta.betaDenied(core.accountId, false);
    return failure;
  }

  return Object.freeze({
    async enrollFirst(label: string): Promise<Enrolled> {
      const mayEnrol = () => !core.isCancelled && state.read().phase === 'needs_enroll';
      if (!mayEnrol()) return UNAVAILABLE;
      // Grants are not counted: a second one would end the first when it finished, so a second
      // click is turned away here.
      if (tokens.isGranted('chat.enroll')) return BUSY;
      // mayEnrol is handed on so that register can repeat the check after its own wait.
      return tokens.grantDuring({ scope: 'chat.enroll' }, () => register('enroll.first', label, mayEnrol));
    },
    /** The user has got the code from the portal, after a wait. */
    async resetIdentity({ label, code }: { label: string; code: string }): Promise<Enrolled> {
      if (tokens.isGranted('chat.reset')) return BUSY;
      const mayReset = () => !core.isCancelled;
      return tokens.grantDuring({ scope: 'chat.reset', code }, () => register('identity.reset', label, mayReset));
    },
  });
}
