// The chat's part of the account API: what belongs to the account and not to this device. No operation throws.
import * as v from 'valibot';
import { attemptAsync } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import { wholeNumber } from '../../../../shared/base/schema-rules';
import { HvChatUsernameSchema } from '../../../../shared/chat/chat-forms';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import {
  HvChatBetaSchema,
  type HvChatFoundUser,
  HvChatLookupSchema,
  HvChatProfileSchema,
  HvChatResetStatusSchema,
  HvChatResolvedUserSchema,
  HvChatTokenSchema,
} from '../../../../shared/chat/server-answers';
import type { Logger } from '../../../base/logging/log';
import {
  type ApiAccess,
  type ApiAnswer,
  type ApiRequest,
  exchange,
  isSuccess,
} from '../../../online/account/api/exchange';
import type { AccountPort } from '../contract';
import type { ResolvedUsers } from '../people/peers-cache';
import { type ApiRoute, parseApiFailure } from './api-failures';

const CHAT_API_TIMEOUT_MS = 20_000;
const CHAT_API_MAX_BYTES = 1_048_576;
/**
 * The `ok` key in these failures is what tells them from a raw `ApiAnswer`: callers of `send` test
 * for it with `'ok' in answer`.
 */
const NOT_CONNECTED: HvChatFailure = { ok: false, error: 'not_connected' };
const UNAUTHORIZED: HvChatFailure = { ok: false, error: 'not_connected', detail: 'unauthorized' };
const INTERNAL: HvChatFailure = { ok: false, error: 'internal' };

/**
 * The whole answer is read as the beta status, and `accounts_max` is picked out beside it. If that
 * number is missing or does not pass `wholeNumber(1, 5)`, it becomes null and the status is still
 * used.
 */
const BetaReadSchema = v.pipe(
  v.unknown(),
  v.transform((answer) => ({
    status: answer,
    accountsMax: isRecord(answer) ? answer['accounts_max'] : null,
  })),
  v.object({ status: HvChatBetaSchema, accountsMax: v.fallback(v.nullable(wholeNumber(1, 5)), null) }),
);
/**
 * The items stay unknown here, so that one malformed item does not spoil the list; `resolveSome`
 * checks them one by one.
 */
const ItemsSchema = v.object({ items: v.array(v.unknown()) });

export type ChatTokenWish = { enroll?: true; reset_code?: string };
export type ChatApi = ReturnType<typeof createChatApi>;
export type ChatApiDeps = ApiAccess & { account: AccountPort; log: Logger };

/**
 * Keeps no state between calls: the token is asked for anew at each request, and `access` is
 * handed on to `exchange` as it came.
 */
export function createChatApi({ account, log, ...access }: ChatApiDeps) {
  type Request = Pick<ApiRequest, 'method' | 'path' | 'body'>;

  /** Another one than the server has just refused. */
  async function tokenAfter(refused: string | null): Promise<string | null> {
    const token = await account.accessToken();
    // On the first try nothing has been refused yet. On the second, the account may have renewed
    // itself in the meantime, and then its new token is used without another renewal.
    if (refused === null || token !== refused) return token;
    // The outcome of the renewal is not looked at. The token is read again, and `send` notices if
    // it is still the refused one.
    await account.refresh?.();
    return account.accessToken();
  }

  // Sends once, and a second time only after a 401 and with a different token. Gives the raw
  // answer for any other status, so callers must still check the status; a failure comes back only
  // when no answer could be had or the login was refused.
  async function send(request: Request): Promise<ApiAnswer | HvChatFailure> {
    let refused: string | null = null;
    for (let tries = 0; tries < 2; tries++) {
      // An account that throws while giving or renewing its token counts as one without a token.
      const token = await attemptAsync(
        () => tokenAfter(refused),
        () => null,
      );
      // Sending the same token again would only bring the same refusal, so the second try ends
      // here without a request.
      if (!token || token === refused) return UNAUTHORIZED;
      const answer = await attemptAsync(
        () => exchange(access, { ...request, token, limitMs: CHAT_API_TIMEOUT_MS, maxBytes: CHAT_API_MAX_BYTES }),
        () => NOT_CONNECTED,
      );
      if ('ok' in answer || answer.status !== 401) return answer;
      refused = token;
    }
    // Reached when two different tokens were both refused.
    return UNAUTHORIZED;
  }

  // Turns an unsuccessful answer into a failure. What the mapping does not know becomes
  // 'internal', and the log gets the status but not the body.
  function failureOf(answer: ApiAnswer, route: ApiRoute): HvChatFailure {
    const failure = parseApiFailure(answer, route);
    if (failure) return failure;
    log.warn('api chat menjawab di luar kontrak', { status: answer.status });
    return INTERNAL;
  }

  // The way of the operations that need a checked value: send, sort out failures, then validate
  // the body. `route` tells the mapping which field a refusal is about; a 400 without a body, for
  // instance, means 'username_invalid' on the route 'username'.
  async function ask<Schema extends v.GenericSchema>(
    schema: Schema,
    request: Request,
    route: ApiRoute = 'other',
  ): Promise<HvChatResult<v.InferOutput<Schema>>> {
    const answer = await send(request);
    if ('ok' in answer) return answer;
    // The status comes before the length, so a refusal with an overlong body is still understood
    // by its status.
    if (!isSuccess(answer.status)) return failureOf(answer, route);
    if (answer.isTooLong) return NOT_CONNECTED;
    const checked = v.safeParse(schema, answer.json);
    if (checked.success) return { ok: true, value: checked.output };
    log.warn('jawaban api chat tidak sesuai kontrak', { status: answer.status });
    return INTERNAL;
  }

  const profilePath = '/v1/desktop/chat/profile';
  // Sends only the field that changes, and the server answers with the whole profile.
  const changeProfile = (body: object, route?: ApiRoute) =>
    ask(HvChatProfileSchema, { method: 'PATCH', path: profilePath, body }, route);

  async function resolveSome(ids: readonly string[]): Promise<HvChatResult<ResolvedUsers['users']>> {
    const path = '/v1/desktop/chat/users/resolve';
    const answer = await ask(ItemsSchema, { method: 'POST', path, body: { chat_ids: ids } });
    if (!answer.ok) return answer;
    const users = answer.value.items.flatMap((item) => {
      const checked = v.safeParse(HvChatResolvedUserSchema, item);
      // Keeps a person only if the item is well formed and was asked for in this batch. Others are
      // dropped silently and do not make the batch fail.
      return checked.success && ids.includes(checked.output.account_id) ? [checked.output] : [];
    });
    return { ok: true, value: users };
  }

  return Object.freeze({
    chatToken: (wish: ChatTokenWish) =>
      ask(HvChatTokenSchema, { method: 'POST', path: '/v1/desktop/chat-token', body: wish }),

    readProfile: () => ask(HvChatProfileSchema, { method: 'GET', path: profilePath }),
    setDiscoverable: (discoverable: boolean) => changeProfile({ discoverable }),
    setDisplayName: (name: string) => changeProfile({ display_name: name }, 'display_name'),
    async claimUsername(typed: string) {
      const username = typed.trim();
      // A name that breaks the form is refused here without a request, under the same error the
      // server's refusal maps to.
      if (!v.is(HvChatUsernameSchema, username)) return { ok: false as const, error: 'username_invalid' };
      const path = '/v1/desktop/chat/username';
      return ask(HvChatProfileSchema, { method: 'PUT', path, body: { username } }, 'username');
    },

    /** Null when nobody has that name. */
    async lookupUser(typed: string): Promise<HvChatResult<HvChatFoundUser | null>> {
      const username = typed.trim();
      // Nobody can have a name that breaks the form, so the answer is null at once and no request
      // is made.
      if (!v.is(HvChatUsernameSchema, username)) return { ok: true, value: null };
      const path = `/v1/desktop/chat/users/lookup?u=${encodeURIComponent(username)}`;
      const answer = await ask(HvChatLookupSchema, { method: 'GET', path });
      // Only 'not_found' becomes null. Other failures pass through, so that a lost connection is
      // not taken for a name nobody has.
      return !answer.ok && answer.error === 'not_found' ? { ok: true, value: null } : answer;
    },
    /** Few at a time. The first failure ends it; what was answered before counts. */
    async resolveUsers(ids: readonly string[]): Promise<ResolvedUsers> {
      // `answered` holds the ids that the server was successfully asked about, `users` those it
      // described. An id in the first but not in the second got no usable answer, which differs
      // from one that was never reached.
      const resolved: ResolvedUsers = { users: [], answered: [], failure: null };
      // With a limit of 50, 120 ids make batches of 50, 50 and 20, one after the other. An empty
      // list makes no request and gives an empty result without a failure.
      for (let start = 0; start < ids.length; start += HVCHAT_LIMITS.resolveMax) {
        const some = ids.slice(start, start + HVCHAT_LIMITS.resolveMax);
        const answer = await resolveSome(some);
        // The failed batch is not added to `answered`, so its ids and those after it remain
        // recognizable as still open.
        if (!answer.ok) return { ...resolved, failure: answer };
        resolved.users.push(...answer.value);
        resolved.answered.push(...some);
      }
      return resolved;
    },

    readReset: () => ask(HvChatResetStatusSchema, { method: 'GET', path: '/v1/desktop/chat/reset' }),
    async cancelReset(): Promise<HvChatResult> {
      // Goes through `send` and not `ask`, because the body of a success is not read: the status
      // alone decides.
      const answer = await send({ method: 'DELETE', path: '/v1/desktop/chat/reset' });
      if ('ok' in answer) return answer;
      return isSuccess(answer.status) ? { ok: true, value: null } : failureOf(answer, 'other');
    },

    readBetaState: () => ask(BetaReadSchema, { method: 'GET', path: '/v1/desktop/chat/beta' }),
    joinBetaState: () => ask(BetaReadSchema, { method: 'POST', path: '/v1/desktop/chat/beta/join' }),
  });
}
