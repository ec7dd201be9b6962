// One request to a server of the vendor and its answer, bounded in size and in the time in which nothing moves.
import type { Session } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { parseRetryAfter } from '../../../../shared/online/hub-contract';
import { readLimitedText } from '../../../base/limits/limited-body';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';

export type ApiAccess = { fetch: Session['fetch']; apiUrl: string; timers: Pick<Timers, 'after'>; now: () => number };
export type ApiRequest = {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  path: string;
  token?: string;
  headers?: Readonly<Record<string, string>>;
  body?: object;
  /** How long nothing may be sent or received. */
  limitMs: number;
  maxBytes: number;
  signal?: AbortSignal;
};
export type ApiAnswer = {
  status: number;
  header(name: string): string | null;
  retryAfterMs: number | null;
  /** Undefined when the body is too long, or no JSON. */
  json: unknown;
  isTooLong: boolean;
};

/** Fails when there is no answer: no connection, a redirect, silence, a body that breaks off. */
export async function exchange({ fetch, apiUrl, timers, now }: ApiAccess, request: ApiRequest): Promise<ApiAnswer> {
  const { method, path, token, body, signal } = request;
  signal?.throwIfAborted();
  const own = new AbortController();
  const limit = createTimerSlot(timers);
  const expectMore = () => limit.set(request.limitMs, () => own.abort(new Error('batas waktu api')));
  expectMore();
  try {
    const response = await fetch(new URL(path, apiUrl).href, {
      method,
      headers: {
        Accept: 'application/json',
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(body && { 'Content-Type': 'application/json' }),
        ...request.headers,
      },
      ...(body && { body: JSON.stringify(body), onSending: expectMore }),
      credentials: 'omit',
      redirect: 'error', // tokens are for this server only
      cache: 'no-store',
      signal: signal ? AbortSignal.any([signal, own.signal]) : own.signal,
    });
    const isTooLong = Number(response.header('content-length')) > request.maxBytes;
    const text = isTooLong ? null : await readLimitedText(response.body, request.maxBytes, expectMore);
    if (text === null) own.abort(); // it may never end
    return {
      status: response.status,
      header: (name) => response.header(name),
      retryAfterMs: parseRetryAfter(response.header('retry-after'), now()),
      isTooLong: text === null,
      json: attempt(
        () => JSON.parse(text ?? ''),
        () => undefined,
      ),
    };
  } finally {
    limit.cancel();
  }
}

export const isSuccess = (status: number) => status >= 200 && status < 300;
