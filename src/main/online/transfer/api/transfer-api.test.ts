import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test } from 'vitest';
import type { FetchOptions, FetchResponse } from '../../../../host/api';
import type { Misdeed } from '../../../../local-server/frame/mischief';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { startTestServer } from '../../../../testing/fixtures/test-server';
import { watchFetch } from '../../../../testing/fixtures/watch-fetch';
import { createTransferApi } from './transfer-api';

async function setup(misdeed: Misdeed, tokens = ['first']) {
  const rig = await startTestServer();
  onTestFinished(rig.stop);
  rig.server.mischief.answer('/v1/desktop/peers', misdeed);
  const { fetch, asked } = watchFetch(() => true);
  let timeIsUp = () => {};
  const after = (_: number, run: () => void) => {
    timeIsUp = run;
    return () => {};
  };
  const accessToken = async () => tokens[asked.length] ?? tokens[0]!;
  return {
    api: createTransferApi({ baseUrl: rig.origin, accessToken, fetch, timers: { after } }),
    asked,
    expire: () => timeIsUp(),
  };
}

const cases: Array<[string, Misdeed, object]> = [
  [
    'a redirect',
    (_, response) => response.writeHead(302, { Location: '/v1/desktop/me' }).end(),
    { code: 'offline', transient: true },
  ],
  [
    'a busy server',
    { status: 429, code: 'slow_down', retryAfterS: 120 },
    { code: 'slow_down', retryAfterS: 120, transient: true },
  ],
  ['a bare refusal', (_, response) => response.writeHead(404).end('<html>'), { code: 'http_404', transient: false }],
  ['an answer without end', (_, response) => response.write(Buffer.alloc(2_000_000, ' ')), { code: 'bad_response' }],
  ['a bad item', (_, response) => response.end('{"items":[{}]}'), { code: 'bad_response', transient: false }],
];
test.each(cases)('%s', async (_, misdeed, failure) => {
  await expect((await setup(misdeed)).api.peers()).rejects.toMatchObject(failure);
});

test('gives up on a server that says nothing', async () => {
  const { api, expire } = await setup(() => expire());
  await expect(api.peers()).rejects.toMatchObject({ code: 'timeout' });
});

test.each([[['first']], [['first', 'second']]])('asks again only with another token: %j', async (tokens) => {
  const { api, asked } = await setup({ status: 401 }, tokens);
  await expect(api.peers()).rejects.toMatchObject({ code: 'invalid_token' });
  expect(asked).toHaveLength(tokens.length);
});

test('a part that goes out slowly is waited for', async () => {
  const timers = createManualTimers();
  const fetch = async (_: string, { onSending, signal }: FetchOptions = {}) => {
    for (let minute = 0; minute < 20; minute++) {
      timers.advance(60_000);
      onSending?.();
    }
    if (signal?.aborted) throw new Error('aborted');
    return { status: 200, header: () => null, body: [] } as unknown as FetchResponse;
  };
  const api = createTransferApi({ baseUrl: '', accessToken: async () => 'first', fetch, timers });
  await api.putChunk(randomUUID(), 0, Buffer.from('part'), '');
});
