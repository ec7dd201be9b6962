// Hands the engine tokens for the chat server. It never gets the account's own, and special ones only while the user is
// doing what they are for.
import { createHash } from 'node:crypto';
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import { HVCHAT_UUID_PATTERN } from '../../../../shared/chat/chat-forms';
import type { HvChatTokenScope } from '../../../../shared/chat/chat-records';
import { type EngineTokenReply, HVCHAT_ERROR_CODES, type HvChatFailure } from '../../../../shared/chat/chat-result';
import { CHAT_TOKEN_AUDIENCE } from '../../../../shared/chat/engine-protocol';
import type { HvChatPhase } from '../../../../shared/chat/hvchat-state';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ChatApi, ChatTokenWish } from '../api/chat-api';
import type { BetaAccess } from '../slot/beta-access';
import type { TokenStore } from '../slot/token-store';
import type { AccountCore } from './account-core';

export type SpecialScope = NonNullable<HvChatTokenScope>;
export type TokenDesk = ReturnType<typeof createTokenDesk>;
export type TokenDeskDeps = {
  core: AccountCore;
  store: TokenStore;
  api: Pick<ChatApi, 'chatToken'>;
  signedIn: () => string | null;
  phase: () => HvChatPhase;
  beta: Pick<BetaAccess, 'betaDenied'>;
  /** A token was made out to another chat id. */
  onForeignToken: () => void;
  timers: Timers;
  log: Logger;
};

type Refusal = Extract<EngineTokenReply, { ok: false }>;
/**
 * The code is looked up from the message, so the two cannot disagree. Without data the field is
 * left out altogether.
 */
const refuse = (message: 'not_connected' | 'forbidden' | 'rate_limited', data?: Refusal['data']): Refusal => ({
  ok: false,
  code: HVCHAT_ERROR_CODES[message],
  message,
  ...(data && { data }),
});
const forbid = (detail?: string) => refuse('forbidden', detail === undefined ? undefined : { detail });

/** Not verified, only compared: the chat server does that. Null for what is no token. */
export function tokenClaims(token: string): { sub: string | null; audOk: boolean } | null {
  const parts = token.split('.');
  // A signed token has header, payload and signature, parted by dots. The middle part holds the
  // claims, so an empty one is refused before decoding.
  if (parts.length !== 3 || !parts[1]) return null;
  const claims = attempt(
    () => JSON.parse(Buffer.from(parts[1]!, 'base64url').toString()) as unknown,
    () => null,
  );
  // JSON such as 5 or "x" parses without error but has no claims to read.
  if (!isRecord(claims)) return null;
  const { sub, aud } = claims;
  return {
    sub: typeof sub === 'string' && HVCHAT_UUID_PATTERN.test(sub) ? sub : null,
    audOk: aud === CHAT_TOKEN_AUDIENCE,
  };
}

/**
 * Turns the API's errors into details that classifyEnrolment knows how to turn back:
 * reset_code_invalid leaves here as forbidden with 'invalid_code' and becomes reset_code_invalid
 * again there.
 */
const DETAILS: Readonly<Record<string, string>> = {
  suspended: 'account_suspended',
  reset_not_ready: 'chat_reset_not_ready',
  display_name_required: 'chat_display_name_required',
  reset_code_invalid: 'invalid_code',
  email_required: 'email_required',
  beta_required: 'chat_beta_required',
};

/** What the engine is told of a refusal of the account API. */
export function tokenErrorOf({ error, detail, retryAfterMs }: HvChatFailure): EngineTokenReply {
  const wait = retryAfterMs === undefined ? undefined : { retry_after_ms: retryAfterMs };
  if (error === 'rate_limited') return refuse('rate_limited', wait);
  if (error === 'forbidden') return forbid(detail);
  const known = Object.hasOwn(DETAILS, error) ? DETAILS[error] : undefined;
  // An error without an entry is told as not_connected, with the wait if there is one.
  return known === undefined ? refuse('not_connected', wait) : forbid(known);
}

/**
 * A request passes through tokenFor, which joins equal ones, then answerFor, which checks the
 * grant and the claims, then fetchToken, which looks in the store before the API. grantDuring
 * opens the special scopes by setting the two variables below.
 */
export function createTokenDesk(deps: TokenDeskDeps) {
  const { core, store, api, signedIn, phase, beta, timers, log } = deps;
  // The ordinary token has the key null, so it shares requests in the same way as the special
  // ones.
  const flights = new Map<HvChatTokenScope, Promise<EngineTokenReply>>();
  let isEnrolling = false;
  // Holds the code and serves as the grant too: while it is null, no reset token is given.
  let resetCode: string | null = null;

  // Asked before a fetch and again after it, as another account may have signed in during the
  // wait.
  const isOurs = () => !core.isCancelled && signedIn() === core.accountId;

  // The digest keeps the code itself out of the key and gives each code its own token. Forgetting
  // a reset token must therefore happen while its grant is open, or the key would be made from no
  // code.
  function keyOf(scope: SpecialScope) {
    if (scope === 'chat.enroll') return `${core.accountId}:enroll`;
    const digest = createHash('sha256')
      .update(resetCode ?? '')
      .digest('hex');
    return `${core.accountId}:reset:${digest}`;
  }
  function wishOf(scope: HvChatTokenScope): ChatTokenWish {
    if (scope === null) return {};
    // The code cannot be null here: answerFor has checked it, and nothing is awaited between that
    // check and this line.
    return scope === 'chat.enroll' ? { enroll: true } : { reset_code: resetCode! };
  }

  async function fetchToken(scope: HvChatTokenScope): Promise<string | EngineTokenReply> {
    // A null scope gives a null key, so ordinary tokens are neither looked up in the store nor
    // kept there by this method.
    const key = scope && keyOf(scope);
    const kept = key && store.find(key);
    if (kept) return kept;
    const waitMs = store.claimFetch();
    // Rounded up so that a rest of 0.4 ms is told as 1 and not as 0, which would invite a retry
    // too early.
    if (waitMs > 0) return refuse('rate_limited', { retry_after_ms: Math.ceil(waitMs) });
    const answer = await api.chatToken(wishOf(scope));
    // Comes before keep, so a token that arrives after a change of account is not stored.
    if (!isOurs()) return refuse('not_connected');
    if (answer.ok) {
      if (key) store.keep(key, answer.value.token, answer.value.expires_at);
      return answer.value.token;
    }
    // Later: the engine gets its answer before its account may be ended.
    if (answer.error === 'beta_required') {
      timers.after(0, () => beta.betaDenied(core.accountId, answer.detail === 'primary'));
    }
    return tokenErrorOf(answer);
  }

  async function answerFor(scope: HvChatTokenScope): Promise<EngineTokenReply> {
    if (!isOurs()) return refuse('not_connected');
    if (scope === 'chat.reset' && resetCode === null) return forbid('reset_code_required');
    // Both are needed: the user has asked to enrol, and the device still lacks enrolment.
    if (scope === 'chat.enroll' && !(isEnrolling && phase() === 'needs_enroll')) return forbid('enroll_not_requested');
    const token = await fetchToken(scope);
    // fetchToken gives a string for a token and an object for a refusal, which is passed on
    // unchanged.
    if (typeof token !== 'string') return token;
    const claims = tokenClaims(token);
    // Kept tokens go through this check as well, so one stored before the chat id changed is not
    // handed on.
    if (claims?.audOk && claims.sub !== null && claims.sub === core.chatId) return { ok: true, token };
    log.warn('token chat terbit untuk chat_id lain; tidak diteruskan ke engine', { class: 'token_sub_mismatch' });
    // Reported only when the claims are readable, the audience is right and a chat id is known. A
    // malformed token, or a chat id not yet learned, says nothing about another account.
    if (claims?.audOk && claims.sub !== null && core.chatId !== null) deps.onForeignToken();
    return forbid('token_account');
  }

  return Object.freeze({
    /** Requests for the same purpose share one token. */
    tokenFor(scope: HvChatTokenScope): Promise<EngineTokenReply> {
      const running = flights.get(scope);
      if (running) return running;
      // Removed on success and failure alike, so the next request starts afresh. The removal runs
      // later than the set below, even when answerFor refuses at once.
      const flight = answerFor(scope).finally(() => flights.delete(scope));
      flights.set(scope, flight);
      return flight;
    },

    isGranted: (scope: SpecialScope) => (scope === 'chat.enroll' ? isEnrolling : resetCode !== null),
    /** The engine may have such a token until the work is done. */
    async grantDuring<Result>(
      grant: { scope: 'chat.enroll' } | { scope: 'chat.reset'; code: string },
      work: () => Promise<Result>,
    ): Promise<Result> {
      if (grant.scope === 'chat.enroll') isEnrolling = true;
      else resetCode = grant.code;
      try {
        // The await matters: without it the finally block would end the grant as soon as the work
        // had started, before the engine asks for its token.
        return await work();
      } finally {
        if (grant.scope === 'chat.enroll') isEnrolling = false;
        else resetCode = null;
      }
    },
    forget: (scope: SpecialScope) => store.forget(keyOf(scope)),
    // Both kinds of key begin with this text, whatever reset code went into them.
    forgetAll: () => store.forget(`${core.accountId}:`),
  });
}
