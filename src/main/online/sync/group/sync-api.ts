// The hub's endpoint for one group's document. Every operation answers; none throws.
import * as v from 'valibot';
import { attemptAsync } from '../../../../shared/base/attempt';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { TOKEN_PREFIXES } from '../../../../shared/base/token-prefixes';
import { type ApiAccess, type ApiAnswer, type ApiRequest, exchange } from '../../account/api/exchange';
import type { SyncApiCode } from './sync-failure';
import { type SyncKeys, syncAuthorization } from './sync-keys';
import type { SyncPayload } from './sync-payload';

export type SyncApiOptions = Pick<ApiAccess, 'fetch' | 'timers' | 'now'> & {
  hubUrl: string;
  keys: SyncKeys;
  /** Asked before every request. The token goes only to its own origin. */
  deviceToken: () => Promise<string | null>;
  deviceTokenOrigin: string;
};
export type SyncBlob = SyncPayload & { version: number; updatedAt: string; serverDate: number | null };
export type SyncApiError = {
  ok: false;
  status: 'error';
  code: SyncApiCode;
  httpStatus: number | null;
  retryAfterMs: number | null;
};
type NotFound = { ok: false; status: 'not_found' };
type Conflict = { ok: false; status: 'conflict'; version: number };
export type SyncApi = ReturnType<typeof createSyncApi>;

const TIME_LIMIT_MS = 30_000;
export const MAX_RESPONSE_CHARS = 1_048_576;
const DEFAULT_RETRY_AFTER_MS = 60_000;
const EARLIEST_SERVER_DATE = Date.UTC(2020, 0, 1);
const DEVICE_TOKEN = new RegExp(`^${TOKEN_PREFIXES.hubDevice}[A-Za-z0-9_-]{8,252}$`);

const versionFrom = (lowest: number) => wholeNumber(lowest, Number.MAX_SAFE_INTEGER);
const base64 = (maxChars: number) => v.pipe(matching(/^[A-Za-z0-9+/]*={0,2}$/), v.maxLength(maxChars));
const shortText = v.pipe(v.string(), v.maxLength(64));
const BlobBody = v.object({
  version: versionFrom(1),
  ciphertext: base64(409_600),
  nonce: base64(64),
  updated_at: shortText,
});
const StoredBody = v.object({ version: versionFrom(1) });
const ConflictBody = v.object({ version: versionFrom(0) });
const ErrorBody = v.object({ error: v.object({ code: shortText }) });

export function mapHubCode(status: number, code: string | undefined): SyncApiCode | null {
  if (status === 426 || code === 'upgrade_required') return 'account_required';
  if (![401, 403, 409].includes(status)) return null;
  if (code === 'invalid_device_token' || code === 'device_not_account') return 'device_auth';
  if (code === 'account_inactive') return 'account_inactive';
  return code === 'sync_group_other_account' ? 'group_other_account' : null;
}

const apiError = (code: SyncApiCode, httpStatus: number | null, retryAfterMs: number | null = null): SyncApiError => ({
  ok: false,
  status: 'error',
  code,
  httpStatus,
  retryAfterMs,
});

const hubCodeOf = ({ status, json }: ApiAnswer) =>
  mapHubCode(status, v.is(ErrorBody, json) ? json.error.code : undefined);

function errorOf(answer: ApiAnswer | null): SyncApiError {
  if (!answer) return apiError('network', null);
  const { status, retryAfterMs } = answer;
  const hubCode = hubCodeOf(answer);
  if (hubCode) return apiError(hubCode, status);
  if (status === 401 || status === 403) return apiError('auth', status);
  if (status === 429) return apiError('rate_limited', status, retryAfterMs ?? DEFAULT_RETRY_AFTER_MS);
  return apiError(status === 413 ? 'too_large' : 'server', status);
}

const missingOrError = (answer: ApiAnswer | null): NotFound | SyncApiError =>
  answer?.status === 404 && !hubCodeOf(answer) ? { ok: false, status: 'not_found' } : errorOf(answer);

function parseServerDate(header: string | null): number | null {
  const time = header !== null && header.length <= 64 ? Date.parse(header) : Number.NaN;
  return time > EARLIEST_SERVER_DATE ? time : null;
}

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : 'null');

export function createSyncApi({ fetch, timers, now, hubUrl, keys, deviceToken, deviceTokenOrigin }: SyncApiOptions) {
  const isOwnHub = originOf(hubUrl) !== 'null' && originOf(hubUrl) === originOf(deviceTokenOrigin);

  /** Null when no whole answer came. */
  async function ask({ method, body, headers }: Pick<ApiRequest, 'method' | 'body' | 'headers'>) {
    const token = isOwnHub ? await attemptAsync(deviceToken, () => null) : null;
    const answer = await exchange(
      { fetch, apiUrl: hubUrl, timers, now },
      {
        method,
        path: `/v1/sync/${keys.groupId}`,
        headers: {
          Authorization: syncAuthorization(keys),
          ...(token !== null && DEVICE_TOKEN.test(token) && { 'X-HV-Device-Token': token }),
          ...headers,
        },
        body,
        limitMs: TIME_LIMIT_MS,
        maxBytes: MAX_RESPONSE_CHARS,
      },
    ).catch(() => null);
    return answer?.isTooLong ? null : answer;
  }

  return Object.freeze({
    async get(): Promise<{ ok: true; blob: SyncBlob } | NotFound | SyncApiError> {
      const answer = await ask({ method: 'GET' });
      if (answer?.status !== 200 || !v.is(BlobBody, answer.json)) return missingOrError(answer);
      const { version, ciphertext, nonce, updated_at } = answer.json;
      const blob = {
        version,
        ciphertext: Buffer.from(ciphertext, 'base64'),
        nonce: Buffer.from(nonce, 'base64'),
        updatedAt: updated_at,
        serverDate: parseServerDate(answer.header('date')),
      };
      return { ok: true, blob };
    },

    /** `ifMatch` is the version that the hub is believed to hold; 0 for none. */
    async put(
      ifMatch: number,
      { ciphertext, nonce }: SyncPayload,
    ): Promise<{ ok: true; version: number; created: boolean } | Conflict | SyncApiError> {
      const body = { ciphertext: ciphertext.toString('base64'), nonce: nonce.toString('base64') };
      const answer = await ask({ method: 'PUT', headers: { 'If-Match': String(ifMatch) }, body });
      if ((answer?.status === 200 || answer?.status === 201) && v.is(StoredBody, answer.json)) {
        return { ok: true, version: answer.json.version, created: answer.status === 201 };
      }
      if (answer?.status === 409 && !hubCodeOf(answer) && v.is(ConflictBody, answer.json)) {
        return { ok: false, status: 'conflict', version: answer.json.version };
      }
      return errorOf(answer);
    },

    async remove(): Promise<{ ok: true } | NotFound | SyncApiError> {
      const answer = await ask({ method: 'DELETE' });
      return answer?.status === 200 || answer?.status === 204 ? { ok: true } : missingOrError(answer);
    },
  });
}
