// The application from its start to its end, over the desktop in memory.
import assert from 'node:assert/strict';
import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, onTestFinished, test, vi } from 'vitest';
import { type InvokeChannel, ipcChannel } from '../../../shared/bridge/ui-messages';
import type { ServiceInstance } from '../../../shared/services/service';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { testService } from '../../../testing/fixtures/test-views';
import { createMemoryHost, type MemoryHostOptions } from '../../../testing/memory-host/memory-host';
import './application-parts'; // the first test would wait for it to be read
import { runApplication } from './run-application';

const folders: string[] = [];
afterEach(async () => {
  // Writes in the background may still be under way: here the process does not end with the application.
  for (const folder of folders.splice(0)) await rm(folder, { recursive: true, maxRetries: 10 });
});

const TELEGRAM = testService('telegram-00000a', { type: 'telegram', url: 'https://web.telegram.org/k/' });
const WHATSAPP = testService('whatsapp-00000b', { type: 'whatsapp', url: 'https://web.whatsapp.com/' });
const GMAIL = testService('gmail-00000c', { type: 'gmail', url: 'https://mail.google.com/' });

type Options = MemoryHostOptions & {
  services?: ServiceInstance[];
  lastServiceId?: string | null;
  /** Other files of the user-data folder, and folders, whose names end with "/". */
  files?: Record<string, string>;
  environment?: Record<string, string>;
};

function prepare(options: Options = {}) {
  const { services = [], lastServiceId = null, files = {}, environment, ...hostOptions } = options;
  const userData = mkdtempSync(join(tmpdir(), 'application-'));
  folders.push(userData);
  const write = (name: string, content: string) => writeFileSync(join(userData, name), content);
  if (services.length > 0) write('services.json', JSON.stringify({ version: 1, services }));
  write('settings.json', JSON.stringify({ language: 'en', session: { lastServiceId } }));
  for (const [name, content] of Object.entries(files)) {
    if (name.endsWith('/')) mkdirSync(join(userData, name), { recursive: true });
    else write(name, content);
  }
  const host = createMemoryHost({ userData, ...hostOptions });
  const timers = createManualTimers();
  const signals = new EventEmitter();
  const start = () =>
    runApplication({
      host,
      environment: { HV_E2E: '1', ...environment },
      signals,
      timers,
    });
  const mainWindow = () => host.app.windows().find(({ kind }) => kind === 'main');
  return {
    host,
    timers,
    signals,
    userData,
    start,
    mainWindow,
    ask: (channel: InvokeChannel, ...args: unknown[]) =>
      host.drive.page(mainWindow()!.page!).request(ipcChannel(channel), ...args),
    read: (name: string) => JSON.parse(readFileSync(join(userData, name), 'utf8')),
    /** Which services have a page, in the order in which they got it. */
    awake: () =>
      host.app
        .pages()
        .filter(({ settings }) => settings.firstScript === 'service-page')
        .map(({ session }) => session.partition.replace('persist:svc-', '')),
  };
}

test('shows the last service with the first frame, and wakes the others after it', async () => {
  const { host, timers, start, mainWindow, ask, awake } = prepare({
    services: [WHATSAPP, GMAIL, TELEGRAM],
    lastServiceId: TELEGRAM.id,
  });
  await start();
  assert.equal(await ask('services:active'), TELEGRAM.id);
  assert.deepEqual(awake(), []);
  host.drive.window(mainWindow()!).readyToShow();
  await timers.advanceAsync(1);
  assert.deepEqual(awake(), [TELEGRAM.id]);
  await timers.advanceAsync(2_000);
  assert.deepEqual(awake(), [TELEGRAM.id, WHATSAPP.id]);
});

test('a window without a first frame keeps nothing waiting for long', async () => {
  const { timers, start, awake } = prepare({ services: [TELEGRAM], lastServiceId: TELEGRAM.id });
  await start();
  await timers.advanceAsync(2_500);
  assert.deepEqual(awake(), [TELEGRAM.id]);
});

test('ends in order when the system asks for it, with everything on the disk', async () => {
  const { host, timers, signals, userData, start, ask, read } = prepare({ services: [TELEGRAM, WHATSAPP] });
  await start();
  await ask('settings:update', { theme: 'light' });
  await ask('services:activate', WHATSAPP.id);
  assert.ok(existsSync(join(userData, 'storage-open.json')));

  signals.emit('SIGTERM');
  await timers.advanceAsync(1_000);
  assert.equal(host.drive.exitStatus, 0);
  const { theme, session } = read('settings.json');
  assert.deepEqual([theme, session.lastServiceId], ['light', WHATSAPP.id]);
  assert.equal(read('session-forensics.json').events.at(-1).kind, 'app_exit');
  assert.ok(!existsSync(join(userData, 'storage-open.json')));
});

test('a quit during the start is carried out after it, and is no crash', async () => {
  for (const isFromSystem of [false, true]) {
    const { host, signals, userData, timers, start, mainWindow } = prepare();
    const starting = start();
    await Promise.resolve(); // it is the only one
    if (isFromSystem) signals.emit('SIGTERM');
    else host.app.quit();
    assert.equal(host.drive.exitStatus, null);
    await starting;
    await timers.advanceAsync(1_000);
    assert.deepEqual([host.drive.exitStatus, mainWindow()], [0, undefined]);
    assert.ok(!existsSync(join(userData, 'running.json')));
  }
});

test.each([
  ['ENOSPC: no space left on device, write', /^Disk penuh/],
  ['EACCES: permission denied, mkdir', /milik pengguna lain/],
])('whoever cannot start it reads why: %s', async (message, reason) => {
  const { host, signals, timers, userData } = prepare();
  const refused = Object.assign(new Error(message), { code: message.split(':')[0] });
  const app = { ...host.app, requestInstanceLock: () => Promise.reject(refused) };
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => told.mockRestore());
  await runApplication({ host: { ...host, app }, environment: {}, signals, timers });
  assert.equal(host.drive.exitStatus, 1);
  assert.match(host.drive.messageBoxes[0]!.message, reason);
  assert.ok(host.drive.messageBoxes[0]!.message.includes(userData));
});

test('whoever opens a newer version while an older one runs reads that it is the old one', async () => {
  for (const [version, expected] of [
    ['0.0.9', ['Halvana 0.0.9 masih terbuka']],
    ['0.1.0', []],
  ] as const) {
    const run = { sessionId: randomUUID(), version, startedAt: new Date().toISOString() };
    const { host, signals, timers } = prepare({ files: { 'running.json': JSON.stringify(run) } });
    const app = { ...host.app, requestInstanceLock: async () => 'refused' as const };
    await runApplication({ host: { ...host, app }, environment: {}, signals, timers });
    assert.equal(host.drive.exitStatus, 0);
    assert.deepEqual(
      host.drive.messageBoxes.map(({ title }) => title),
      expected,
    );
  }
});

test('somebody who opens the application while it ends gets it again', async () => {
  const { host, timers, start } = prepare();
  await start();
  assert.ok(host.drive.secondInstance().isDismissed());
  host.app.quit();
  const other = host.drive.secondInstance();
  await timers.advanceAsync(1_000);
  // It waits for our end and starts by itself; a restart of ours would only get in its way.
  assert.deepEqual([host.drive.exitStatus, host.drive.relaunches.length, other.isDismissed()], [0, 0, false]);
});

test('a window that is gone for good costs no messages, and comes back when somebody wants it', async () => {
  const { host, timers, start, mainWindow } = prepare({ services: [TELEGRAM], lastServiceId: TELEGRAM.id });
  await start();
  await timers.advanceAsync(3_000);
  mainWindow()!.destroy();
  await timers.advanceAsync(10_000);
  assert.equal(host.drive.exitStatus, null);
  host.drive.secondInstance();
  await timers.advanceAsync(1_000);
  assert.deepEqual([host.drive.exitStatus, host.drive.relaunches.length], [0, 1]);
});

test('what was just changed is on the disk when the browser breaks', async () => {
  const { host, start, ask, read } = prepare();
  await start();
  await ask('settings:update', { theme: 'light' });
  host.drive.processGone('Browser', 'killed');
  assert.equal(read('settings.json').theme, 'light');
});

test('a start that fails ends with a message, and the log says why', async () => {
  const { host, start } = prepare({ environment: { HV_HUB_URL: 'ftp://hub' }, locale: 'en-US' });
  await start();
  assert.equal(host.drive.exitStatus, 1);
  assert.match(host.drive.messageBoxes[0]!.message, /send the log files in .*logs to support/);
  assert.match(readFileSync(join(host.app.folder('userData'), 'logs/main.log'), 'utf8'), /HV_HUB_URL tidak valid/);
});

test('a removed service leaves nothing behind, and its storage is cleared when nobody uses it any more', async () => {
  const unopened = `Partitions/svc-${GMAIL.id}/`;
  const services = [TELEGRAM, WHATSAPP, GMAIL];
  const { host, userData, start, ask, timers } = prepare({ services, files: { [unopened]: '' } });
  await start();
  await ask('services:activate', TELEGRAM.id);
  await timers.advanceAsync(1_000);
  const session = host.drive.session(host.session(`persist:svc-${TELEGRAM.id}`));
  session.calls.length = 0;
  await ask('services:remove', TELEGRAM.id, { clearData: true });
  assert.deepEqual(session.calls, ['clearStorage', 'clearCache', 'clearAuthCache', 'closeConnections']);
  await ask('services:remove', GMAIL.id, { clearData: true });
  assert.ok(!existsSync(join(userData, unopened)));
  assert.equal(await ask('services:active'), null);
  assert.deepEqual(Object.keys((await ask('services:states')) as object), [WHATSAPP.id]);
});

test('keeps sign-ins whose service is missing from a lost list', async () => {
  const partition = 'Partitions/svc-telegram-00000a/';
  const { userData, timers, start } = prepare({ files: { [partition]: '' } });
  await start();
  await timers.advanceAsync(3_000);
  await new Promise((resolve) => setTimeout(resolve, 50));
  assert.ok(existsSync(join(userData, partition)));
  assert.equal(readdirSync(userData).filter((name) => name.startsWith('services.json.missing-')).length, 1);
});
