// Whether a sign-in really survives the end of the browser.
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { createPartitions } from '../../host/partition/partitions';
import { createTestBrowser, ownerOf, testShellFiles } from '../../host/partition/test-browser';
import { nullLogger } from '../logging/logger';
import { createSessionForensics } from './session-forensics';
import { createSessionKeeper } from './session-keeper';
import { openForensicsStore } from './session-log';

/**
 * The same id runs through the whole test: the partition name is built from it, the keeper is
 * attached under it, and the login history is asked for it.
 */
const CHAT = 'telegram-00000a';
const folder = mkdtempSync(join(tmpdir(), 'signed-in-'));
const errors: unknown[] = [];

/** Signs everybody in with a cookie that ends with the browser. */
const cookiesSent: Array<string | undefined> = [];
const site = createServer((request, response) => {
  // Requests for other paths, such as an icon, are not noted, so each page shown adds one entry
  // for the test to pop.
  if (request.url === '/') cookiesSent.push(request.headers.cookie);
  // Any cookie at all counts as known. In the third run `own=1` still arrives, so no new `sid` is
  // handed out and the loss of the sign-in stays visible.
  const isNew = request.headers.cookie === undefined;
  // `sid` has no lifetime and would normally end with the browser; `own` asks for 86400 seconds,
  // which is one day, and so outlives a restart without help.
  const cookies = ['sid=secret; HttpOnly; SameSite=Lax', 'own=1; Max-Age=86400'];
  response.writeHead(200, { 'Content-Type': 'text/html', ...(isNew && { 'Set-Cookie': cookies }) }).end('Hello');
});
let address = '';

beforeAll(async () => {
  // Port 0 lets the system choose a free one, so the address is known once listening has begun.
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  address = `http://localhost:${(site.address() as AddressInfo).port}/`;
});
afterAll(() => {
  site.closeAllConnections();
  site.close();
  // A browser that has just ended may still hold files for a moment, hence the retries.
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
});

/** One run of the application: opens the service and ends in order. Answers the service's login history. */
async function runOnce(keepSignedIn: boolean) {
  // The folder is shared by the runs; without that, no cookie could pass from one to the next.
  const profile = join(folder, 'browser');
  const test = createTestBrowser({ profile });
  const partitions = createPartitions({
    userDataFolder: folder,
    browser: test.browser,
    shellFiles: testShellFiles,
    commonUserAgent: () => 'common',
    askLogin: async () => null,
    saveFile: async () => null,
    onSessionCreated() {},
    report: (error) => errors.push(error),
  });
  const { proxyServer } = await partitions.start();
  const close = await test.launch(proxyServer, (origin) => {
    partitions.placeStorage({ origin, profileFolder: join(profile, 'Default') });
  });

  const store = openForensicsStore({ path: join(folder, 'session-forensics.json'), log: nullLogger });
  const forensics = createSessionForensics({ store, log: nullLogger });
  const keeper = createSessionKeeper({
    log: nullLogger,
    forensics,
    keepSignedIn: () => keepSignedIn,
    storeVerdict: () => ({ secure: true }),
    serviceOrigin: () => new URL(address).origin,
  });
  const partition = `persist:svc-${CHAT}`;
  const session = partitions.session(partition);
  keeper.attach(CHAT, session);
  const view = await test.openView(partitions.openStorage(partition), (target, frameId) =>
    partitions.setup(partition).prepare(target, ownerOf(frameId)),
  );
  await view.show(address);
  // This has to finish while the browser still runs and before the keeper is disposed, since the
  // cookies are read and changed through the live session.
  await keeper.beforeExit(10_000); // a test machine may be slow
  const own = await session.cookies.list({ url: address, name: 'own' });
  keeper.dispose();
  forensics.dispose();
  await close();
  await partitions.stop();
  return { counters: forensics.infoFor(CHAT).counters, ownEnd: own[0]?.expirationDate };
}

test('a sign-in survives restarts for as long as its person wants that', async () => {
  const first = await runOnce(true);
  assert.equal(cookiesSent.pop(), undefined);
  assert.equal(first.counters?.persisted, 1);

  const second = await runOnce(false); // still signed in, for the last time
  // The order of cookies in the header is not what is tested, so the parts are sorted before they
  // are compared.
  assert.equal(cookiesSent.pop()?.split('; ').toSorted().join(), 'own=1,sid=secret');
  assert.equal(second.ownEnd, first.ownEnd); // the site's own choice stays
  // Reading back a kept sign-in must look neither like a new one nor like a loss in the history.
  assert.deepEqual([second.counters?.rotated, second.counters?.removed], [0, {}]);

  await runOnce(false);
  // The second run had the wish turned off, so `sid` went with that browser, while `own` keeps its
  // day.
  assert.equal(cookiesSent.pop(), 'own=1');
  assert.deepEqual(errors, []);
});
