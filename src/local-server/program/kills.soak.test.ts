// The server is killed again and again while an assistant sends. The desktop is played, and keeps a journal.
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { until } from '../../testing/desk/private-desktop';
import { openTerminal } from '../../testing/desk/terminal';
import { call, connect, pairThroughAccount } from '../../testing/fixtures/scripted-desktop';
import { connectAssistant } from '../../testing/fixtures/test-assistant';

const KILLS = 40;

test('no message goes out twice, none is reported that did not, and no id is forgotten', async () => {
  const terminal = openTerminal();
  onTestFinished(terminal.close);
  let server = await terminal.runAsOwner('server');
  const { origin, login, token } = server;
  const device = await pairThroughAccount(origin, login.access_token);
  const assistant = await connectAssistant(origin, token);
  const journal = new Set<string>();
  const [sent, reported]: [string[], string[]] = [[], []];
  let [asked, repeats] = [0, 0];

  for (let kill = 0; kill < KILLS; kill++) {
    const link = await connect(origin, device.token);
    link.socket.on('error', () => {});
    link.answerWith(async ({ command_id, delivered_at, payload }) => {
      if (delivered_at) repeats++;
      // Like the real one: a repeat that it has no record of is not run. A first delivery is, whatever came before.
      if (!delivered_at) sent.push(payload.text);
      else if (!journal.has(command_id)) return { ok: false, error: { code: 'interrupted', message: '' } };
      journal.add(command_id);
      await sleep(Math.random() * 20);
      return { ok: true, result: { status: 'sent', chat: payload.to } };
    });

    const killed = new AbortController();
    const sendOnAndOn = async () => {
      while (!killed.signal.aborted) {
        const text = `message ${asked++}`;
        const signal = AbortSignal.any([killed.signal]);
        const answer = await assistant
          .use('send_message', { account: 'wa', to: '1', text }, { signal })
          .catch(() => null);
        if (answer?.status === 'sent') reported.push(text);
      }
    };
    const before = reported.length;
    const senders = [sendOnAndOn(), sendOnAndOn(), sendOnAndOn()];
    await until(() => reported.length > before, 'a sent message');
    await sleep(Math.random() * 200);

    // The script that keeps it running waits longer after each quick death, so it is started anew too.
    process.kill(terminal.serverProcessId(), 'SIGKILL');
    server.child.kill('SIGKILL');
    killed.abort();
    await Promise.all([server.ended, link.closed, ...senders]);
    server = { ...server, ...terminal.run('server', { HV_SERVER_PORT: new URL(origin).port }) };
    await server.said(/local server is at/);
  }

  console.log(`${asked} asked, ${sent.length} sent, ${reported.length} reported, ${repeats} delivered again`);
  expect(repeats).toBeGreaterThan(0);
  expect(new Set(sent).size).toBe(sent.length);
  expect(sent).toEqual(expect.arrayContaining(reported));
  const { json } = await call(origin, '/v1/desktop/me', { token: login.access_token });
  expect(json).toMatchObject({ account: login.account, desktop_client: { hub_device_id: device.device_id } });
}, 600_000);
