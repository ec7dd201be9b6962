/*
 * Tests the chat API on two levels. The table feeds bare statuses and bodies to `parseApiFailure`
 * and compares the failure that comes out, with no client involved. The later tests run the whole
 * client from `createChatApi` against a fake `fetch`, which hands out queued answers in order and
 * notes each request in `asked`. The fake account shares its `tokens` array with the test, so a
 * renewal shows up as another Authorization header in the next noted request.
 */
import { expect, test } from 'vitest';
import type { FetchResponse } from '../../../../host/api';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { type ApiRoute, parseApiFailure } from './api-failures';
import { createChatApi } from './chat-api';

/**
 * The error body in the shape the mapping reads: a code, and details that may refine it.
 */
const refused = (code: string | null, details: object = {}) => ({ error: { code, message: '', details } });
// Each row holds status, body, expected failure and route. A null failure means that the mapping
// does not know the answer, and a row without a route is tried as 'other'.
test.each<[number, unknown, object | null, ApiRoute?]>([
  [403, refused('account_suspended'), { error: 'suspended', detail: 'account_suspended' }],
  [403, refused('chat_beta_required', { reason: 'primary' }), { error: 'beta_required', detail: 'primary' }],
  [403, refused('chat_beta_required', { reason: 'other' }), { error: 'beta_required' }],
  [403, refused('desktop_scope_chat'), { error: 'forbidden', detail: 'desktop_scope_chat' }],
  [403, undefined, { error: 'forbidden' }],
  [409, refused('chat_reset_not_ready', { status: 'Pending' }), { error: 'reset_not_ready', detail: 'none' }],
  [409, refused('username_change_too_soon', { until: 'soon' }), { error: 'username_too_soon', until: 'soon' }],
  [409, refused('something_new'), null],
  [422, refused('invalid_code'), { error: 'reset_code_invalid' }, 'username'],
  [400, undefined, { error: 'username_invalid' }, 'username'],
  [
    422,
    refused('x', { fields: [{ code: 'reserved_name' }] }),
    { error: 'display_name_invalid', detail: 'reserved_name' },
    'display_name',
  ],
  [429, undefined, { error: 'rate_limited', retryAfterMs: 86_400_000 }],
  [503, refused('email_required'), { error: 'email_required' }],
  [502, undefined, { error: 'not_connected', retryAfterMs: 86_400_000 }],
  [500, undefined, null],
  [418, undefined, null],
])('%i %j means %j', (status, json, failure, route = 'other') => {
  // Larger than the 86_400_000 ms (one day) that the 429 and 502 rows expect, so those rows also
  // prove that a long wait is cut to a day.
  const retryAfterMs = 100_000_000;
  expect(parseApiFailure({ status, json, retryAfterMs }, route)).toEqual(failure && { ok: false, ...failure });
});

function setup(answers: Array<[status: number, json?: unknown]>, tokens = ['old']) {
  const asked: string[] = [];
  const silent = { debug() {}, info() {}, warn() {}, error() {}, child: () => silent };
  const api = createChatApi({
    apiUrl: 'https://api.example',
    async fetch(address, { method, headers, body } = {}) {
      asked.push(`${method} ${new URL(address).pathname} ${headers!['Authorization']} ${body ?? ''}`.trim());
      // Each request uses up one answer. One request too many fails here, but only after it was
      // noted in `asked`, so the length of `asked` still gives it away.
      const [status, json] = answers.shift()!;
      const text = Buffer.from(JSON.stringify(json) ?? '');
      const response = {
        status,
        header: () => null,
        body: (async function* () {
          yield text;
        })(),
      };
      return response as unknown as FetchResponse;
    },
    account: {
      state: () => ({ signedInId: 'me', dataVersion: 0 }),
      onChange: () => () => {},
      accessToken: async () => tokens[0]!,
      // Drops the refused token only if another one follows. With a single token the renewal
      // changes nothing, and `accessToken` gives the same one again.
      refresh: async () => tokens.length > 1 && tokens.shift(),
    },
    timers: createManualTimers(),
    now: () => 0,
    log: silent,
  });
  return { api, asked };
}

test('a refused login is renewed once, and the same one is not sent again', async () => {
  // The second answer has status 200 but a body that does not fit the reset schema, hence
  // 'internal' and not a login failure.
  const renewed = setup([[401], [200, { chat_ids: 1 }]], ['old', 'new']);
  expect(await renewed.api.readReset()).toEqual({ ok: false, error: 'internal' });
  expect(renewed.asked).toEqual(['old', 'new'].map((token) => `GET /v1/desktop/chat/reset Bearer ${token}`));
  const stuck = setup([[401]]);
  expect(await stuck.api.readReset()).toMatchObject({ error: 'not_connected', detail: 'unauthorized' });
  expect(stuck.asked).toHaveLength(1);
});

test('people are asked for fifty at a time, and a failure keeps what came before', async () => {
  const ids = Array.from({ length: 120 }, (_, index) => `0f8fad5b-d9cb-469f-a165-${String(index).padStart(12, '0')}`);
  const item = (chat_id: string) => ({ chat_id, display_name: 'A' });
  // The first answer holds one person who was asked for, one from the second batch (index 99) and
  // one malformed item. Only the first may stay.
  const { api, asked } = setup([[200, { items: [item(ids[0]!), item(ids[99]!), { chat_id: 'x' }] }], [429]]);
  const resolved = await api.resolveUsers(ids);
  expect(resolved.users.map(({ account_id }) => account_id)).toEqual([ids[0]]);
  // All 50 ids of the first batch count as answered although one user came back. The 429 ends the
  // loop, so the last 20 ids are never asked for.
  expect([resolved.answered.length, resolved.failure?.error, asked.length]).toEqual([50, 'rate_limited', 2]);
});
