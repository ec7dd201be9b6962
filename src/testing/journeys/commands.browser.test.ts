// The commands that people type: `npm start`, `npm run server` and `npm run token`.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTerminal, portalOf, SERVER_ADDRESS, type Terminal } from '../desk/terminal';
import { call, connect, pairThroughAccount, serviceEntry } from '../fixtures/scripted-desktop';
import { canBeSecondUser, postAsSecondUser } from '../fixtures/second-user';
import { connectAssistant } from '../fixtures/test-assistant';
import { startTestServer } from '../fixtures/test-server';

let terminal: Terminal;
beforeEach(() => {
  terminal = openTerminal();
});
afterEach(() => terminal.close());

function log() {
  const file = join(terminal.userData, 'logs/main.log');
  return existsSync(file) ? readFileSync(file, 'utf8') : '';
}

test('`npm start` brings screen, keyring and server, brings the server back after a kill, and takes it along', async () => {
  const start = await terminal.runAsOwner('start');
  const { origin, login, token } = start;
  await start.said(/keyring is locked with the password in/);
  await start.said(/auth\/handoff#c=/);
  expect(await (await fetch(origin)).text()).toContain('<title>Halvana');

  process.kill(terminal.serverProcessId(), 'SIGKILL');
  await start.said(/Starting it again[\s\S]*local server is at/);
  expect((await call(origin, '/v1/desktop/me', { token: login.access_token })).json.account).toEqual(login.account);
  const assistant = await connectAssistant(origin, token);
  expect((await assistant.use('list_services')).refusal.code).toBe('no_device');
  const link = await connect(origin, (await pairThroughAccount(origin, login.access_token)).token);
  link.answerWith(() => ({ ok: true, result: { services: [serviceEntry('wa')] } }));
  expect((await assistant.use('list_services')).services).toMatchObject([{ account: 'wa' }]);

  await expect.poll(log, { timeout: 90_000 }).toContain('jendela tampil');
  start.child.kill();
  expect(await start.ended).toBe(0);
  expect((await link.closed)[0]).toBe(1001);
  await expect(call(origin, '/')).rejects.toThrow();
});

test('a server that runs alone is found by the next command', async () => {
  const origin = await terminal.run('server').said(SERVER_ADDRESS);
  expect(await terminal.run('server').said(/runs already, at (\S+)\n/)).toBe(origin);
  await terminal.run('token').said(/no account yet/);
});

test.skipIf(!canBeSecondUser)('link and token are for the owner, though another user was here first', async () => {
  const before = terminal.run('server');
  const profile = { email: 'owner@localhost', name: 'Stranger', locale: 'en', password: 'a long enough one' };
  expect(await postAsSecondUser(`${await portalOf(await before.said(SERVER_ADDRESS))}/web/sign-up`, profile)).toBe(
    'done',
  );
  before.child.kill();
  await before.ended;

  const { origin, login, said } = await terminal.runAsOwner('server');
  const portal = await portalOf(origin);
  // A click hands the link to the browser in its command line, which everybody here can read.
  const secret = await said(/auth\/handoff#c=(\S+)/);
  expect(await postAsSecondUser(`${portal}/web/handoff`, { secret })).toBe('link_used');
  expect((await call(portal, '/web/handoff', { body: { secret } })).status).toBe(200);
  expect(await terminal.run('token').said(/acts for (\S+)\.\n/)).toBe(login.account.email);
});

test('a taken port ends the start; with a damaged database the window opens and says so', async () => {
  const stranger = await startTestServer();
  const crowded = terminal.run('start', { HV_SERVER_PORT: String(stranger.server.port) });
  expect([await crowded.ended, crowded.output()]).toEqual([1, expect.stringContaining('taken by another program')]);
  await stranger.stop();
  expect(stranger.requests).toEqual([]);

  mkdirSync(terminal.serverFolder, { recursive: true });
  writeFileSync(join(terminal.serverFolder, 'server.db'), 'not a database at all');
  const alone = terminal.run('server');
  expect([await alone.ended, alone.output()]).toEqual([1, expect.stringContaining('database is damaged')]);
  const start = terminal.run('start');
  for (const news of ['jendela tampil', 'data server lokal rusak'])
    await expect.poll(log, { timeout: 90_000 }).toContain(news);
  start.child.kill();
  expect(await start.ended).toBe(0);
});
