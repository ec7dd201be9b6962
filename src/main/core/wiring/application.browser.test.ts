// The whole application on a real screen, as people start it: a process of its own with a user-data folder of its own.
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { join, resolve } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, beforeEach, test } from 'vitest';
import { startPrivateDesktop, until } from '../../../testing/desk/private-desktop';
import { testService } from '../../../testing/fixtures/test-views';

const root = resolve(import.meta.dirname, '../../../..');
const START_LIMIT_MS = 40_000;

let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
let appFolder: string;
let settingsFolder: string;
const processes: ChildProcess[] = [];

beforeAll(async () => {
  desktop = await startPrivateDesktop();
  await desktop.startScreen();
  // A copy, so that another build does not pull it away from under the running application.
  appFolder = join(desktop.folder, 'app');
  const isBuilt = () => ['core/start.js', 'ui/index.html'].every((file) => existsSync(join(root, 'dist', file)));
  await until(isBuilt, 'the end of another build', 50_000);
  for (const part of ['package.json', 'dist', 'resources']) {
    cpSync(join(root, part), join(appFolder, part), { recursive: true });
  }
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
    env: { ...desktop.environment, XDG_CONFIG_HOME: settingsFolder, HV_E2E: '1', HV_BROWSER_LOG: '1', ...environment },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  processes.push(child);
  const output: Buffer[] = [];
  child.stderr.on('data', (part) => output.push(part));
  const ended = new Promise<number | null>((done) => child.once('exit', done));
  return { child, ended, output: () => Buffer.concat(output).toString() };
}

async function launchAndWait(environment?: NodeJS.ProcessEnv) {
  const before = logLines().length;
  const started = launch(environment);
  const isShown = () => logLines().slice(before).includes('jendela tampil');
  await until(isShown, 'the main window', START_LIMIT_MS).catch((error) => {
    throw new Error(started.output(), { cause: error });
  });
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
  assert.ok(!existsSync(join(settingsFolder, 'chromium')), "the person's own browser is left alone");
});

test('started again, it shows a service where its user left it, still signed in', async () => {
  const visits: string[] = [];
  const found: string[] = [];
  const page = `<!doctype html><title>Chat</title><script>
    const { step } = sessionStorage;
    sessionStorage.step = 'signed in';
    history.replaceState(null, '', '/chats/7');
    fetch('/found/' + step);
  </script>`;
  const server = createServer(({ url = '', headers }, response) => {
    if (url.startsWith('/found/')) found.push(decodeURIComponent(url));
    if (url !== '/' && url !== '/chats/7') return response.writeHead(204).end();
    visits.push(`${url} ${headers.cookie}`);
    return response.writeHead(200, { 'Content-Type': 'text/html', 'Set-Cookie': 'sid=1; HttpOnly' }).end(page);
  });
  await new Promise<void>((started) => server.listen(0, '127.0.0.1', started));
  const service = testService('telegram-00000a', { type: 'telegram' });
  mkdirSync(inUserData('.'), { recursive: true });
  writeFileSync(inUserData('services.json'), JSON.stringify({ version: 1, services: [service] }));
  writeFileSync(inUserData('settings.json'), JSON.stringify({ session: { lastServiceId: service.id } }));

  for (const run of [1, 2]) {
    const { child, ended } = await launchAndWait({
      HV_TEST_SERVICE_URLS: JSON.stringify({
        telegram: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
      }),
      HV_TEST_COOKIE_STORE_SECURE: '1',
      HV_TEST_PLAINTEXT_SECRETS: '1',
    });
    await until(() => found.length === run, 'the service', 20_000);
    child.kill('SIGTERM');
    await ended;
  }
  server.close();
  assert.deepEqual(visits, ['/ undefined', '/chats/7 sid=1']);
  assert.deepEqual(found, ['/found/undefined', '/found/signed in']);
});

/** Signs everybody in who is not, with a cookie that ends with the browser. */
async function startSite() {
  const visitors: string[] = [];
  let signIns = 0;
  const server = createServer(({ url, headers }, response) => {
    if (url !== '/') return response.writeHead(204).end();
    const visitor = headers.cookie ?? `sid=${++signIns}`;
    visitors.push(visitor);
    response.writeHead(200, { 'Content-Type': 'text/html', 'Set-Cookie': `${visitor}; HttpOnly` });
    return response.end('<!doctype html><title>Chat</title>Hello');
  });
  await new Promise<void>((started) => server.listen(0, '127.0.0.1', started));
  return { visitors, url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, server };
}
function findBrowsers(profileFolder: string): number[] {
  return readdirSync('/proc')
    .map(Number)
    .filter((processId) => {
      try {
        const command = readFileSync(`/proc/${processId}/cmdline`, 'utf8'); // with spaces or zeros between the words
        return command.includes(`--user-data-dir=${profileFolder}`) && !command.includes('--type=');
      } catch {
        return false; // not a process, or one that has just ended
      }
    });
}
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test('killed at any moment, it has all services, settings and sign-ins at the next start', {
  timeout: 240_000,
}, async () => {
  const site = await startSite();
  const services = [
    testService('telegram-00000a', { type: 'telegram' }),
    testService('gmail-00000b', { type: 'gmail' }),
  ];
  const settings = { theme: 'light', session: { lastServiceId: services[0]!.id }, closeToTray: false };
  mkdirSync(inUserData('.'), { recursive: true });
  writeFileSync(inUserData('services.json'), JSON.stringify({ version: 1, services }));
  writeFileSync(inUserData('settings.json'), JSON.stringify(settings));
  const environment = {
    HV_NO_WARMUP: '1',
    HV_TEST_SERVICE_URLS: JSON.stringify({ telegram: site.url }),
    HV_TEST_COOKIE_STORE_SECURE: '1',
  };
  /** All at once, as when the power fails: a browser that outlives the core would still save its files. */
  const kill = async ({ child, ended }: ReturnType<typeof launch>) => {
    child.kill('SIGKILL');
    await ended;
    await pause(200); // one that was just being started can be recognised by then
    for (const processId of findBrowsers(inUserData('browser'))) process.kill(processId, 'SIGKILL');
  };

  const first = await launchAndWait(environment);
  await until(() => site.visitors.length > 0, 'the first visit', 20_000);
  // The browser by itself would write it after half a minute.
  const cookies = inUserData(`Partitions/svc-${services[0]!.id}/Cookies`);
  await until(() => existsSync(cookies) && readFileSync(cookies).includes('sid'), 'the sign-in on the disk', 20_000);
  await kill(first);

  for (const afterMs of [200, 700, 1_500]) {
    const starting = launch(environment);
    await pause(afterMs);
    await kill(starting);
  }
  const quitting = await launchAndWait(environment);
  quitting.child.kill('SIGTERM');
  await pause(50);
  await kill(quitting);

  site.visitors.length = 0;
  const last = await launchAndWait(environment);
  await until(() => site.visitors.length > 0, 'the last visit', 20_000);
  last.child.kill('SIGTERM');
  await last.ended;
  site.server.close();

  assert.deepEqual(site.visitors, ['sid=1']);
  const stored = JSON.parse(readFileSync(inUserData('services.json'), 'utf8')).services;
  assert.deepEqual(
    stored.map(({ id, name }: { id: string; name: string }) => [id, name]),
    services.map(({ id, name }) => [id, name]),
  );
  const { theme, session, closeToTray } = JSON.parse(readFileSync(inUserData('settings.json'), 'utf8'));
  assert.deepEqual({ theme, session: { lastServiceId: session.lastServiceId }, closeToTray }, settings);
  assert.deepEqual(
    readdirSync(inUserData('.')).filter((name) => /corrupt|unreadable|missing/.test(name)),
    [],
  );
});
