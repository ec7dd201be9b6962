// The operations of the account API. What a failure means is for the caller to say.
import * as v from 'valibot';
import { clipCodePoints } from '../../../../shared/base/cut-text';
import { APP_VERSION_PATTERN } from '../../../../shared/base/identifiers';
import type { WebHandoffTarget } from '../../../../shared/online/account-contract';
import type { TeamHandoffBody } from '../../../../shared/sharing/team-dashboard';
import type { ApiResult } from '../api-result';
import type { ClientInfo } from './client-info';
import { type ApiAccess, type ApiAnswer, type ApiRequest, exchange, isSuccess } from './exchange';
import {
  ChatBetaSchema,
  ChatTokenWireSchema,
  DataAdoptionSchema,
  DesktopMeSchema,
  DeviceAuthStartSchema,
  HubPairingSchema,
  parseErrorEnvelope,
  TokenResponseSchema,
  WebHandoffSchema,
} from './wire-formats';

/**
 * The client's type is taken from the factory, so an operation added to the object below is part
 * of it without a second declaration.
 */
export type ApiClient = ReturnType<typeof createApiClient>;
type Options = Pick<ApiRequest, 'token' | 'headers' | 'body'> & { method?: 'GET' };

/**
 * Limits silence, not the whole call: exchange starts the count again whenever something is sent
 * or received, so a slow answer that keeps moving may take longer than this.
 */
export const API_TIMEOUT_MS = 15_000;
/** Twice the longest honest answer: twenty long notices and a full team. */
const MAX_ANSWER_BYTES = 1_048_576;
/**
 * Turns any input, even undefined, into null and so cannot fail. With it a logout counts as done
 * on a 2xx status alone, whatever the body holds.
 */
const Anything = v.fallback(v.null(), null);

export function createApiClient(access: ApiAccess, appVersion: string) {
  // A version that does not match the pattern is left out rather than sent: there is no header
  // then, and JSON.stringify drops the undefined app_version from the body of a rotation.
  const version = APP_VERSION_PATTERN.test(appVersion) ? appVersion : undefined;
  const headers = version ? { 'X-HV-App-Version': version } : undefined;

  // Sends a POST unless the options say GET, since they are spread last. Both outcomes are handled
  // in one then, which turns a rejection of exchange into a failure of kind "network"; callers
  // therefore look at `ok` and need no catch.
  const request = <Schema extends v.GenericSchema>(path: string, schema: Schema, options: Options) =>
    exchange(access, { method: 'POST', path, limitMs: API_TIMEOUT_MS, maxBytes: MAX_ANSWER_BYTES, ...options }).then(
      (answer) => judge(answer, schema),
      (error): ApiResult<never> => {
        // Something thrown that is no Error, or has an empty message, is reported as 'fetch
        // gagal'.
        const message = error instanceof Error ? clipCodePoints(error.message, 200) : '';
        return { ok: false, kind: 'network', message: message || 'fetch gagal' };
      },
    );

  // Full logins and chat logins ask the same path. Only the schema that reads the answer differs,
  // so it is bound first.
  const poll =
    <Schema extends v.GenericSchema>(schema: Schema) =>
    (deviceCode: string, installId: string) =>
      request('/v1/device-auth/token', schema, { body: { device_code: deviceCode, install_id: installId } });
  const rotate =
    <Schema extends v.GenericSchema>(schema: Schema) =>
    (refreshToken: string, installId: string) => {
      const body = { refresh_token: refreshToken, install_id: installId, app_version: version };
      return request('/v1/token/refresh', schema, { headers, body });
    };
  const handoff = (token: string, body: object) =>
    request('/v1/desktop/web-handoff', WebHandoffSchema, { token, body });

  // The operations use no `this`, so one can be handed on by itself, as the account data does with
  // `api.me`.
  return Object.freeze({
    deviceAuthStart: (client: ClientInfo, installId: string) =>
      request('/v1/device-auth', DeviceAuthStartSchema, { body: { client, install_id: installId } }),
    deviceAuthToken: poll(TokenResponseSchema),
    /** A refresh token works once. */
    refresh: rotate(TokenResponseSchema),
    me: (token: string) => request('/v1/desktop/me', DesktopMeSchema, { method: 'GET', token, headers }),
    // An empty object still counts as a body: "{}" goes out as JSON, whereas chatAccountStart
    // sends no body at all.
    hubPairing: (token: string) => request('/v1/desktop/hub-pairing', HubPairingSchema, { token, body: {} }),
    dataAdoption: (token: string, dataOwner: string) =>
      request('/v1/desktop/data-adoption', DataAdoptionSchema, { token, body: { data_owner: dataOwner } }),
    webHandoff: (token: string, target: WebHandoffTarget) => handoff(token, { target }),
    webHandoffTeam: (token: string, body: TeamHandoffBody) => handoff(token, body),
    /** Only the logins of further chat accounts give a reason. */
    logout: (token: string, reason?: 'logout' | 'chat_cascade') =>
      request('/v1/desktop/logout', Anything, { token, body: reason && { reason } }),
    chatAccountStart: (token: string) =>
      request('/v1/desktop/chat-accounts/device-auth', DeviceAuthStartSchema, { token }),
    deviceAuthTokenChat: poll(ChatTokenWireSchema),
    refreshChat: rotate(ChatTokenWireSchema),
    getChatBeta: (token: string) => request('/v1/desktop/chat/beta', ChatBetaSchema, { method: 'GET', token }),
  });
}

/**
 * The status is judged before the body. A body that was too long or no JSON arrives as undefined,
 * which the object schemas refuse, so a 200 with it becomes "bad_response", while a 500 stays
 * "http" with a null code and null details.
 */
function judge<Schema extends v.GenericSchema>(answer: ApiAnswer, schema: Schema): ApiResult<v.InferOutput<Schema>> {
  const { status, json, retryAfterMs } = answer;
  if (!isSuccess(status)) return { ok: false, kind: 'http', status, ...parseErrorEnvelope(json), retryAfterMs };
  const checked = v.safeParse(schema, json);
  if (!checked.success) return { ok: false, kind: 'bad_response', status };
  // A missing or unreadable Date header parses to NaN, which becomes null.
  return { ok: true, status, data: checked.output, serverDateMs: Date.parse(answer.header('date') ?? '') || null };
}
