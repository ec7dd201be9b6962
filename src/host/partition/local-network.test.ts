/*
 * Checks which targets on this computer a partition may reach, depending on where its home and its
 * windows are. Each test builds a real lane with an invented name lookup and tries connections to
 * a small local server. In between, it tells the lane's guard by hand what the browser would
 * report: navigations, arrivals, stops and connections.
 */
import assert from 'node:assert/strict';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { createLane, type LaneDeps } from './lane';
import { isPrivateHost } from './local-network';
import { createSystemProxy } from './proxy/system-proxy';
import { createPublicHome } from './public-home';
import { createSystemLookup } from './system-lookup';

test('knows the addresses of this computer and its neighbourhood, in every spelling', () => {
  const near = ['127.9.9.9', '0.0.0.0', '192.168.1.1', '169.254.169.254', '::', '::1', '::ffff:7f00:1', 'a.localhost.'];
  const far = ['192.0.2.1', '172.32.0.1', '2001:db8::1', 'localhost.example', 'notlocalhost'];
  assert.deepEqual([...near, ...far].filter(isPrivateHost), near);
});

/** Names that begin with "public" have a public address; all others lead to a program on this computer. */
async function setup(home: string | null, publicHome?: LaneDeps['publicHome']) {
  const program = createServer((socket) => socket.end());
  await new Promise<void>((resolve) => program.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void program.close());
  const { port } = program.address() as AddressInfo;
  const lane = createLane({
    systemProxy: createSystemProxy({ platform: 'linux', environment: {}, loadScript: async () => null }),
    lookup: createSystemLookup(async (name) => [
      { address: /^public|^192/.test(name) ? '192.0.2.1' : '127.0.0.1', family: 4 },
    ]),
    askProxyLogin: async () => null,
    publicHome,
  });
  if (home) lane.guard.setHome(home);
  // True when connected, false when refused by the guard. Any other error becomes the value
  // itself, so that it cannot pass for a refusal.
  const reaches = (host: string) =>
    lane.open({ scheme: 'http', host, port }).then(
      (socket) => Boolean(socket.destroy()),
      (error) => (/ACCESS_DENIED/.test(error.message) ? false : error),
    );
  return { guard: lane.guard, port, reaches };
}

const homes: Array<[home: string | null, isAllowed: boolean]> = [
  ['https://public.example/', false],
  ['https://192.0.2.1/', false],
  ['https://office.example/', true],
  ['http://192.168.1.5:8080/', true],
  [null, true],
];
for (const [home, isAllowed] of homes) {
  test(`a partition at ${home} ${isAllowed ? 'reaches' : 'does not reach'} this computer, by any name`, async () => {
    const { guard, reaches } = await setup(home);
    // The first two hosts are refused by their text alone, the third only once its lookup answers
    // 127.0.0.1. These requests also have office.example looked up, without which the guard would
    // not yet know that home as private.
    for (const host of ['127.0.0.1', 'app.localhost', 'innocent.example']) assert.equal(await reaches(host), isAllowed);
    // What the browser holds back is slow, and an upload heavy: nothing where all is allowed.
    assert.equal(guard.judgedPatterns().length === 0, isAllowed);
  });
}

test('a private site is open while a window goes there or stands on it', async () => {
  const { guard, port, reaches } = await setup('https://public.example/');
  guard.noteNavigation(1, `http://login.example:${port}/`);
  guard.noteStop(1); // a new popup's empty first document
  // The way is opened for one host and port, so the same program stays closed under its bare
  // address. This connection also teaches the guard that the name leads here, which the arrival
  // below relies on.
  assert.deepEqual([await reaches('login.example'), await reaches('127.0.0.1')], [true, false]);
  guard.noteArrival(1, `http://login.example:${port}/`);
  assert.equal(await reaches('login.example'), true);
  guard.noteArrival(1, 'https://public.example/');
  assert.equal(await reaches('login.example'), false);
  guard.noteNavigation(1, `http://login.example:${port}/`);
  // Page 1 has arrived somewhere by now, so this stop does end its navigation, unlike the first
  // one.
  guard.noteStop(1);
  assert.equal(await reaches('login.example'), false);
});

test('the way to an encrypted private site opens only once nobody else is refused there any more', async () => {
  const { guard, port, reaches } = await setup('https://public.example/');
  const askedAt = Date.now();
  // The refusal starts the quiet time of 500 ms that the navigation must wait out.
  assert.equal(await reaches('login.example'), false);
  await guard.noteNavigation(1, `https://login.example:${port}/`);
  // A little less than the 500 ms, to leave room for the timers.
  assert.ok(Date.now() - askedAt > 400);
  assert.equal(await reaches('login.example'), true);
});

test('a site gains nothing by making its own name lead here', async () => {
  const { guard, port, reaches } = await setup('http://turning.example/');
  guard.noteNavigation(1, `http://turning.example:${port}/`);
  guard.noteConnected({ scheme: 'http', host: 'turning.example', port }, '192.0.2.1');
  guard.noteArrival(1, `http://turning.example:${port}/`);
  assert.equal(await reaches('turning.example'), false);
});

test('nor does it at the next start, but another address is judged anew', async () => {
  // Shared by the guards below, as a file would be by one run and the next.
  let note: string | null = null;
  const publicHome = { read: () => note, write: (host: string) => void (note = host) };
  const { guard, port } = await setup('http://turning.example/', publicHome);
  guard.noteConnected({ scheme: 'http', host: 'turning.example', port }, '192.0.2.1');
  // The new guard finds its own host in the note and settles as public without a lookup.
  assert.equal(await (await setup('http://turning.example/', publicHome)).reaches('127.0.0.1'), false);
  assert.equal(await (await setup('http://office.example/', publicHome)).reaches('127.0.0.1'), true);
});

test('a full disk, which can remember nothing, keeps nobody from a site', async () => {
  const problems: unknown[] = [];
  // The path leads through this test file as if it were a folder, so nothing can be written there.
  const file = join(import.meta.filename, 'not-a-folder');
  const publicHome = createPublicHome({ file, report: (error) => problems.push(error) });
  const { guard, port } = await setup('http://office.example/', publicHome);
  guard.noteConnected({ scheme: 'http', host: 'office.example', port }, '192.0.2.1');
  assert.equal(problems.length, 1);
});
