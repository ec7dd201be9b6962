// The commands that people type: `npm start`, `npm run server` and `npm run token`.
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openTerminal, type Terminal } from '../desk/terminal';
import { beginSignIn, call } from '../fixtures/scripted-desktop';
import { connectAssistant } from '../fixtures/test-assistant';
import { startTestServer } from '../fixtures/test-server';

const ADDRESS = /local server is at (\S+),/;

let terminal: Terminal;
beforeEach(() => {
  terminal = openTerminal();
});
afterEach(() => terminal.close());

const readIfThere = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : '');
const serverProcessId = () => JSON.parse(readIfThere(join(terminal.serverFolder, 'running.json'))).processId;

test('`npm start` brings screen, keyring and server, brings the server back after a kill, and takes it along', async () => {
  const installId = randomUUID();
  mkdirSync(join(terminal.userData, 'account'), { recursive: true });
  writeFileSync(join(terminal.userData, 'account/install.json'), JSON.stringify({ v: 1, installId }));
  const start = terminal.run('start');
  const origin = await start.said(ADDRESS);
  await start.said(/keyring is locked with the password in/);

  const { json: login } = await (await beginSignIn(origin, installId)).poll();
  await start.said(/auth\/handoff#c=/);
  const token = await terminal.run('token').said(/Bearer (\S+)\n/);

  process.kill(serverProcessId(), 'SIGKILL');
  await start.said(/Starting it again[\s\S]*local server is at/);
  expect((await call(origin, '/v1/desktop/me', { token: login.access_token })).json.account).toEqual(login.account);
  const assistant = await connectAssistant(origin, token);
  expect((await assistant.use('list_services')).refusal.code).toBe('no_device');

  const log = () => readIfThere(join(terminal.userData, 'logs/main.log'));
  await expect.poll(log, { timeout: 90_000 }).toContain('jendela tampil');
  start.child.kill();
  expect(await start.ended).toBe(0);
  await expect(call(origin, '/')).rejects.toThrow();
});

test('a server that runs alone is found by the next command', async () => {
  const origin = await terminal.run('server').said(ADDRESS);
  expect(await terminal.run('server').said(/runs already, at (\S+)\n/)).toBe(origin);
  await terminal.run('token').said(/no account yet/);
});

test('a taken port or a damaged database ends the start, and says why', async () => {
  const stranger = await startTestServer();
  const crowded = terminal.run('start', { HV_SERVER_PORT: String(stranger.server.port) });
  expect([await crowded.ended, crowded.output()]).toEqual([1, expect.stringContaining('taken by another program')]);
  await stranger.stop();
  expect(stranger.requests).toEqual([]);

  mkdirSync(terminal.serverFolder);
  writeFileSync(join(terminal.serverFolder, 'server.db'), 'not a database at all');
  const damaged = terminal.run('start');
  expect([await damaged.ended, damaged.output()]).toEqual([1, expect.stringContaining('database is damaged')]);
});
