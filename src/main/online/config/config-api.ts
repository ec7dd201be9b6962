// The two requests that read the remote configuration from the account API. Every outcome is an answer.
import {
  CONFIG_LIMITS,
  type ConfigMarkers,
  parseConfigMarkers,
  parsePublicConfig,
} from '../../../shared/online/remote-config';
import { type ApiAccess, type ApiAnswer, type ApiRequest, exchange, isSuccess } from '../account/api/exchange';
import { parseErrorEnvelope } from '../account/api/wire-formats';
import type { AccountConfigPort } from '../account/contract';

export type ConfigApi = ReturnType<typeof createConfigApi>;
export type ConfigResult<Value> =
  | { kind: 'ok'; value: Value; etag: string | null }
  /** "unsupported": an older API without this endpoint. */
  | { kind: 'not_modified' | 'unsupported' | 'unauthorized' }
  | { kind: 'rate_limited'; retryAfterMs: number | null; code: string | null }
  | { kind: 'invalid' | 'rejected' | 'failed'; status: number | null };
type Parse<Value> = (raw: unknown) => Value | null;

const CONFIG_REQUEST_TIMEOUT_MS = 10_000;
const CONFIG_BODY_MAX_BYTES = 65_536;
const ETAG_RE = /^(?:W\/)?"[!#-~]{1,128}"$/;

export function createConfigApi(access: ApiAccess, accessToken: AccountConfigPort['accessToken']) {
  const send = <Value>(
    request: Pick<ApiRequest, 'path' | 'token' | 'limitMs' | 'signal'>,
    etag: string | null,
    parse: Parse<Value>,
  ) => {
    const headers = etag ? { 'If-None-Match': etag } : undefined;
    return exchange(access, { ...request, method: 'GET', headers, maxBytes: CONFIG_BODY_MAX_BYTES }).then(
      (answer) => judge(answer, parse),
      (): ConfigResult<Value> => ({ kind: 'failed', status: null }),
    );
  };
  const askForToken = (force: boolean) => accessToken(force).catch(() => null);

  return Object.freeze({
    publicConfig: (etag: string | null, signal: AbortSignal) =>
      send({ path: '/v1/public/config', limitMs: CONFIG_REQUEST_TIMEOUT_MS, signal }, etag, parsePublicConfig),

    /** With a wait and a tag, the server holds the request until a version changes. */
    async markers(wantedWaitS: number, etag: string | null, signal: AbortSignal): Promise<ConfigResult<ConfigMarkers>> {
      const waitS = Math.min(Math.max(Math.floor(wantedWaitS), 0), CONFIG_LIMITS.waitMaxS);
      const path = `/v1/desktop/config/versions?wait=${waitS}`;
      const limitMs = waitS * 1_000 + CONFIG_REQUEST_TIMEOUT_MS;
      const ask = (token: string) => send({ path, token, limitMs, signal }, etag, parseConfigMarkers);

      const token = await askForToken(false);
      if (!token) return { kind: 'unauthorized' };
      const first = await ask(token);
      if (first.kind !== 'unauthorized' || signal.aborted) return first;
      const renewed = await askForToken(true);
      return renewed && renewed !== token ? ask(renewed) : first;
    },
  });
}

function judge<Value>({ status, json, header, retryAfterMs }: ApiAnswer, parse: Parse<Value>): ConfigResult<Value> {
  if (isSuccess(status)) {
    const value = parse(json);
    const etag = header('etag') ?? '';
    return value ? { kind: 'ok', value, etag: ETAG_RE.test(etag) ? etag : null } : { kind: 'invalid', status };
  }
  if (status === 304) return { kind: 'not_modified' };
  if (status === 404) return { kind: 'unsupported' };
  if (status === 401) return { kind: 'unauthorized' };
  if (status === 429) return { kind: 'rate_limited', retryAfterMs, code: parseErrorEnvelope(json).code };
  return { kind: status >= 400 && status < 500 ? 'rejected' : 'failed', status };
}
