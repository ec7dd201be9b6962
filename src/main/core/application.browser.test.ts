// The whole application on a real screen, as people start it: a process of its own with a user-data folder of its own.
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join, resolve } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, beforeEach, test } from 'vitest';
import { startPrivateDesktop, until } from '../../host/desktop/private-desktop';

const appFolder = resolve(import.meta.dirname, '../../..');
const START_LIMIT_MS = 40_000;

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
let settingsFolder: string;
const processes: ChildProcess[] = [];

beforeAll(async () => {
  desktop = await startPrivateDesktop();
  await desktop.startScreen();
});
afterAll(async () => {
  for (const child of processes) child.kill('SIGKILL');
  await desktop?.stop();
});
let count = 0;
beforeEach(() => {
  settingsFolder = join(desktop.folder, `settings-${++count}`);
});

const inUserData = (name: string) => join(settingsFolder, 'Halvana', name);
const logLines = () =>
  existsSync(inUserData('logs/main.log')) ? readFileSync(inUserData('logs/main.log'), 'utf8') : '';

function launch(environment: NodeJS.ProcessEnv = {}) {
  const child = spawn(process.execPath, [join(appFolder, 'dist/core/start.js')], {
    env: { ...desktop.environment, XDG_CONFIG_HOME: settingsFolder, HV_E2E: '1', ...environment },
    stdio: 'ignore',
  });
  processes.push(child);
  const ended = new Promise<number | null>((done) => child.once('exit', done));
  return { child, ended };
}

async function launchAndWait(environment?: NodeJS.ProcessEnv) {
  const before = logLines().length;
  const started = launch(environment);
  await until(() => logLines().slice(before).includes('jendela tampil'), 'the main window', START_LIMIT_MS);
  return started;
}

async function takePicture(): Promise<PNG> {
  const { socket: address } = JSON.parse(readFileSync(inUserData('instance.json'), 'utf8'));
  const socket = connect(address);
  socket.write('picture\n');
  const parts: Buffer[] = [];
  for await (const part of socket) parts.push(part);
  return PNG.sync.read(Buffer.concat(parts));
}

/** How many different colours there are in a picture, up to a limit: an empty page has hardly any. */
function countColors({ data }: PNG, limit = 100): number {
  const colors = new Set<number>();
  for (let at = 0; at < data.length && colors.size < limit; at += 4) colors.add(data.readUInt32BE(at));
  return colors.size;
}

test('opens its window, shows it for a second start, and ends in order', async () => {
  const { child, ended } = await launchAndWait();
  await until(async () => countColors(await takePicture()) === 100, 'something in the window', 10_000);

  const second = launch();
  assert.equal(await second.ended, 0);

  child.kill('SIGTERM');
  assert.equal(await ended, 0);
  assert.match(logLines(), /state tersimpan, keluar/);
  assert.doesNotMatch(logLines(), / error | batas waktu /);
  assert.ok(!existsSync(inUserData('storage-open.json')));
});
