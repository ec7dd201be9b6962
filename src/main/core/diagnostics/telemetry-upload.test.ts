/*
 * Sends real requests through the application's own fetch to a small HTTP server on this machine.
 * The server notes each request and leaves the reply to `answer`, which a test sets before it
 * calls `upload`. The tests share both the server and the list of requests, so those that count
 * requests empty the list first. The clock is fixed, which makes the waiting times exact.
 */
import assert from 'node:assert/strict';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, test } from 'vitest';
import { createLane } from '../../../host/partition/lane';
import { createSystemProxy } from '../../../host/partition/proxy/system-proxy';
import { createSessionFetch } from '../../../host/partition/session-fetch';
import type { DesktopTelemetryEvent } from '../../../shared/app/telemetry-contract';
import { parseRetryAfter, type UploadOutcome, uploadTelemetry } from './telemetry-upload';

const NOW = Date.UTC(2030, 0, 1);
const EVENTS = [{ kind: 'main_hang', duration_ms: 6_000 }] as DesktopTelemetryEvent[];

const requests: Array<{ request: IncomingMessage; body: string }> = [];
let answer: (response: ServerResponse) => unknown;
const server = createServer(async (request, response) => {
  // The body is read to its end before the reply, so a test sees a whole request once `upload` has
  // returned.
  requests.push({ request, body: await text(request) });
  answer(response);
});
// Port 0 lets the system pick a free one. `upload` reads it from the server, so it works only
// after this has finished.
beforeAll(() => new Promise<void>((started) => server.listen(0, '127.0.0.1', started)));
afterAll(() => {
  // Connections kept alive, or left without a reply by the abort test, would otherwise hold up the
  // closing.
  server.closeAllConnections();
  server.close();
});

function upload(token: string | null, signal = new AbortController().signal) {
  const fetch = createSessionFetch({
    lane: createLane({
      systemProxy: createSystemProxy({ platform: 'linux', environment: {}, loadScript: async () => null }),
      askProxyLogin: async () => null,
    }),
    cookies: { list: async () => [], set: async () => {} },
    sendsCookies: true,
    userAgent: () => 'Agent/1',
    languages: () => [],
  });
  const apiOrigin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const account = { apiOrigin, accessToken: async () => token };
  return uploadTelemetry({ fetch, account, now: () => NOW }, EVENTS, signal);
}

/**
 * What a caller gets when there is no usable reply and no readable wish to wait.
 */
const silent: UploadOutcome = { kind: 'unavailable', retryAfterMs: null };
/**
 * The flood is valid JSON of 14 + 9,000 bytes, above the limit of 8,192. It is therefore not read,
 * and `dropped` is 0 instead of 10, yet the status still counts as accepted. The redirect makes
 * fetch fail, so it ends like a broken server.
 */
const answers: Array<[name: string, status: number, headers: object, body: string, UploadOutcome]> = [
  ['taken in', 200, {}, '{"accepted":40,"dropped":10}', { kind: 'accepted', dropped: 10 }],
  ['taken in without a word', 204, {}, '', { kind: 'accepted', dropped: 0 }],
  ['taken in with a flood of words', 200, {}, `{"dropped":10}${' '.repeat(9_000)}`, { kind: 'accepted', dropped: 0 }],
  ['the token is not good', 401, {}, '', { kind: 'unauthorized' }],
  ['too often', 429, { 'Retry-After': '120' }, '', { kind: 'rate_limited', retryAfterMs: 120_000 }],
  ['not understood', 422, {}, '', { kind: 'rejected', status: 422 }],
  ['broken', 503, { 'Retry-After': 'soon' }, '', silent],
  ['elsewhere', 307, { Location: '/other' }, '', silent],
];
for (const [name, status, headers, body, outcome] of answers) {
  test(name, async () => {
    requests.length = 0;
    answer = (response) => response.writeHead(status, { ...headers }).end(body);
    assert.deepEqual(await upload('secret'), outcome);
    // For the redirect this proves that `/other` was not asked, so the token went no further.
    assert.equal(requests.length, 1);
  });
}

test('sends the events in the name of the account, and nothing without one', async () => {
  requests.length = 0;
  assert.deepEqual(await upload(null), { kind: 'signed_out' });
  assert.equal(requests.length, 0);
  // A bare `end` sends status 200 with an empty body, enough for an accepted upload.
  answer = (response) => response.end();
  await upload('secret');
  const { request, body } = requests[0]!;
  assert.deepEqual([request.method, request.url], ['POST', '/v1/desktop/diagnostics']);
  assert.equal(request.headers.authorization, 'Bearer secret');
  assert.deepEqual(JSON.parse(body), { events: EVENTS });
});

test('ends when it is told to', async () => {
  const stop = new AbortController();
  // Aborts once the request has arrived and never replies. The upload must then resolve with an
  // outcome instead of rejecting or hanging.
  answer = () => stop.abort();
  assert.deepEqual(await upload('secret', stop.signal), silent);
});

// The first date lies one minute after `NOW`, the second a day before it, which is cut to 0
// instead of going negative. The last text is neither digits alone nor an HTTP date.
test('understands both forms of a wish to wait', () => {
  assert.equal(parseRetryAfter('Tue, 01 Jan 2030 00:01:00 GMT', NOW), 60_000);
  assert.equal(parseRetryAfter('Mon, 31 Dec 2029 00:00:00 GMT', NOW), 0);
  assert.equal(parseRetryAfter('5 apples', NOW), null);
});
