import { expect, test } from 'vitest';
import { systemTimers } from '../../base/timing/timers';
import type { ApiAccess } from '../account/api/exchange';
import { createConfigApi } from './config-api';

type Answer = { status: number; body?: object; headers?: Record<string, string> };

const markers = { global: { chat_beta: 2 }, account: {}, install: {} };

/** `tokens`: the current one, and the one that a renewal brings. */
async function askForMarkers(answers: Answer[], tokens: Array<string | null> = ['old', 'new']) {
  const sent: Array<string | undefined> = [];
  const fetch = async (_address: string, { headers }: { headers: Record<string, string> }) => {
    const answer = answers[sent.push(headers['Authorization']) - 1]!;
    return {
      status: answer.status,
      header: (name: string) => answer.headers?.[name] ?? null,
      body: [Buffer.from(JSON.stringify(answer.body ?? {}))],
    };
  };
  const access = { fetch, apiUrl: 'http://127.0.0.1', timers: systemTimers, now: Date.now } as unknown as ApiAccess;
  const api = createConfigApi(access, async (force) => tokens[Number(force)] ?? null);
  return { result: await api.markers(0, null, new AbortController().signal), sent };
}

test.for<[Answer, object]>([
  [
    { status: 200, body: markers, headers: { etag: 'W/"a"' } },
    { kind: 'ok', value: markers, etag: 'W/"a"' },
  ],
  [
    { status: 200, body: markers, headers: { etag: '"a b"' } },
    { kind: 'ok', etag: null },
  ],
  [{ status: 200, body: { ...markers, more: 'x'.repeat(70_000) } }, { kind: 'invalid' }],
  [{ status: 404 }, { kind: 'unsupported' }],
  [
    { status: 429, body: { error: { code: 'too_many_waiters' } }, headers: { 'retry-after': '30' } },
    { kind: 'rate_limited', code: 'too_many_waiters', retryAfterMs: 30_000 },
  ],
  [{ status: 403 }, { kind: 'rejected' }],
  [{ status: 503 }, { kind: 'failed' }],
])('answer %# is judged', async ([answer, result]) => {
  expect((await askForMarkers([answer])).result).toMatchObject(result);
});

test.for<[string, Array<string | null>, number, string, number]>([
  ['a renewed token is tried', ['old', 'new'], 304, 'not_modified', 2],
  ['but only once', ['old', 'new'], 401, 'unauthorized', 2],
  ['the refused one is not sent again', ['old', 'old'], 304, 'unauthorized', 1],
  ['without a token nothing is sent', [null, 'new'], 304, 'unauthorized', 0],
])('after a 401: %s', async ([, tokens, status, kind, requests]) => {
  const { result, sent } = await askForMarkers([{ status: 401 }, { status }], tokens);
  expect([result.kind, sent]).toEqual([kind, ['Bearer old', 'Bearer new'].slice(0, requests)]);
});
