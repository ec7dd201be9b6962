// One request with the account's token. The host's fetch would wait for ever and read anything, so the limits are here.
import * as v from 'valibot';
import type { FetchResponse, Session } from '../../../../host/api';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import { parseJsonAs, text } from '../value-rules';
import { ApiError } from './api-error';

export type ApiAccess = {
  baseUrl: string;
  accessToken: () => Promise<string | null>;
  fetch: Session['fetch'];
  timers: Pick<Timers, 'after'>;
};
export type ApiRequest = {
  method: 'GET' | 'POST' | 'PUT';
  path: string;
  headers?: Readonly<Record<string, string>>;
  body?: string | Uint8Array;
  /** Until the answer's headers, from the last of the body that went out. Then between two pieces of the answer. */
  timeoutMs: number;
  idleMs: number;
  maxBytes: number;
  signal?: AbortSignal | undefined;
};

export const MIB = 1_024 * 1_024;
const JSON_LIMITS = { timeoutMs: 20_000, idleMs: 20_000, maxBytes: MIB };
const MAX_ERROR_BYTES = 65_536;
const ErrorEnvelope = v.object({
  error: v.object({ code: text(0, 64), message: v.fallback(text(0, 1_000), '') }),
});

async function readBody(response: FetchResponse, maxBytes: number, onPiece: () => void): Promise<Buffer> {
  const tooLong = () => new ApiError(response.status, 'bad_response', 'jawaban api melebihi batas ukuran');
  const declared = Number(response.header('content-length'));
  if (declared > maxBytes) throw tooLong();
  // One buffer from the start where the length is known: joining the pieces would hold a chunk twice.
  let bytes = Buffer.allocUnsafe(Number.isInteger(declared) && declared > 0 ? declared : 0);
  let size = 0;
  for await (const piece of response.body) {
    onPiece();
    const needed = size + piece.length;
    if (needed > maxBytes) throw tooLong();
    if (needed > bytes.length) bytes = Buffer.concat([bytes], Math.min(maxBytes, 2 * needed));
    bytes.set(piece, size);
    size = needed;
  }
  return bytes.subarray(0, size);
}

function refusalOf({ status, header }: FetchResponse, body: Buffer | null) {
  const { code = `http_${status}`, message = '' } = (body && parseJsonAs(ErrorEnvelope, body)?.error) ?? {};
  const waitS = Number(header('retry-after'));
  return new ApiError(
    status,
    code,
    message || `api menjawab ${status}`,
    Number.isFinite(waitS) && waitS > 0 ? waitS : null,
  );
}

async function sendOnce({ baseUrl, fetch, timers }: ApiAccess, request: ApiRequest, token: string) {
  const { method, path, body, signal } = request;
  const ending = new AbortController();
  const end = () => ending.abort();
  const limit = createTimerSlot(timers);
  const expectMore = () => limit.set(request.idleMs, end);
  signal?.addEventListener('abort', end);
  const expectAnswer = () => limit.set(request.timeoutMs, end);
  expectAnswer();
  try {
    signal?.throwIfAborted();
    const headers = { accept: 'application/json', ...request.headers, authorization: `Bearer ${token}` };
    const response = await fetch(baseUrl + path, {
      method,
      headers,
      ...(body && { body, onSending: expectAnswer }),
      redirect: 'error',
      signal: ending.signal,
    });
    const { status } = response;
    expectMore();
    if (status >= 200 && status < 300) return { status, body: await readBody(response, request.maxBytes, expectMore) };
    throw refusalOf(response, await readBody(response, MAX_ERROR_BYTES, expectMore).catch(() => null));
  } catch (error) {
    if (error instanceof ApiError) throw error;
    if (signal?.aborted) throw new ApiError(0, 'aborted', 'dibatalkan');
    if (ending.signal.aborted) throw new ApiError(0, 'timeout', 'api tidak menjawab tepat waktu');
    throw new ApiError(0, 'offline', 'api tidak terjangkau');
  } finally {
    limit.cancel();
    signal?.removeEventListener('abort', end);
    end(); // whatever is left of the answer
  }
}

/** Asks a second time only when the token was refused and there is another by then. */
export async function sendRequest(access: ApiAccess, request: ApiRequest) {
  let refused: string | null = null;
  for (let attempt = 0; attempt < 2; attempt++) {
    const token = await access.accessToken();
    if (token === null) throw new ApiError(0, 'signed_out', 'belum masuk akun');
    if (token === refused) break;
    try {
      return await sendOnce(access, request, token);
    } catch (error) {
      if ((error as ApiError).status !== 401) throw error;
      refused = token;
    }
  }
  throw new ApiError(401, 'invalid_token', 'token akun tidak berlaku');
}

export async function askJson<Schema extends v.GenericSchema>(
  access: ApiAccess,
  schema: Schema,
  request: Pick<ApiRequest, 'method' | 'path'> & Partial<ApiRequest>,
) {
  const { status, body } = await sendRequest(access, { ...JSON_LIMITS, ...request });
  const answer = parseJsonAs(schema, body);
  if (answer === null) throw new ApiError(status, 'bad_response', 'jawaban api tidak sesuai kontrak');
  return answer;
}

export const withJson = (value: unknown, headers: ApiRequest['headers'] = {}) => ({
  body: JSON.stringify(value),
  headers: { 'content-type': 'application/json', ...headers },
});
