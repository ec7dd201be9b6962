// Whether a sign-in really survives the end of the browser.
import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';
import { nullLogger } from '../../base/logging/logger';
import { createSessionForensics } from './session-forensics';
import { createSessionKeeper } from './session-keeper';
import { openForensicsStore } from './session-log';

const CHAT = 'telegram-00000a';
let desk: RealDesk;

/** Signs everybody in with a cookie that ends with the browser. */
const cookiesSent: Array<string | undefined> = [];
const site = createServer((request, response) => {
  // Only the page itself counts. A browser may ask for other paths too, such as an icon, and those
  // would add entries that the tests do not expect.
  if (request.url === '/') cookiesSent.push(request.headers.cookie);
  // A request that brings any cookie gets no new ones. So `own` alone keeps `sid` from being
  // issued again, and a later run can only send what the browser itself has kept.
  const isNew = request.headers.cookie === undefined;
  // `sid` names no end and is a session cookie; `own` lasts 86400 seconds, which is one day.
  const cookies = ['sid=secret; HttpOnly; SameSite=Lax', 'own=1; Max-Age=86400'];
  response.writeHead(200, { 'Content-Type': 'text/html', ...(isNew && { 'Set-Cookie': cookies }) }).end('Hello');
});
let address = '';

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the address can be built only after listening
  // has begun.
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  address = `http://localhost:${(site.address() as AddressInfo).port}/`;
  desk = await startRealDesk();
});
afterAll(async () => {
  site.closeAllConnections();
  site.close();
  // The desk is still unset when starting it has failed.
  await desk?.stop();
});

/** One run of the application: opens the service and ends in order. Answers the service's login history. */
async function runOnce(keepSignedIn: boolean) {
  const { host, end } = await desk.start();
  const store = openForensicsStore({
    path: join(host.app.folder('userData'), 'session-forensics.json'),
    log: nullLogger,
  });
  const forensics = createSessionForensics({ store, log: nullLogger });
  const keeper = createSessionKeeper({
    log: nullLogger,
    forensics,
    keepSignedIn: () => keepSignedIn,
    storeVerdict: () => ({ secure: true }),
    serviceOrigin: () => new URL(address).origin,
  });
  const partition = `persist:svc-${CHAT}`;
  const session = host.session(partition);
  keeper.attach(CHAT, session);
  const window = host.createWindow({ kind: 'main', bounds: { width: 900, height: 700 } });
  const view = host.createView({ partition });
  window.addView(view);
  await view.page.load(address);
  await keeper.beforeExit(10_000); // a test machine may be slow
  const own = await session.cookies.list({ url: address, name: 'own' });
  // The keeper reports to the forensics, so it stops first, and both stop before the host ends.
  keeper.dispose();
  forensics.dispose();
  await end();
  return { counters: forensics.infoFor(CHAT).counters, ownEnd: own[0]?.expirationDate };
}

test('a sign-in survives restarts for as long as its person wants that', async () => {
  // The three runs build on each other's cookies and must stay in this order. Each loads the page
  // once, and `pop` takes that run's entry off the list.
  const first = await runOnce(true);
  assert.equal(cookiesSent.pop(), undefined);
  // Only `sid` counts, because `own` already had an end.
  assert.equal(first.counters?.persisted, 1);

  const second = await runOnce(false); // still signed in, for the last time
  // Sorted, so that the order of cookies in the header does not matter.
  assert.equal(cookiesSent.pop()?.split('; ').toSorted().join(), 'own=1,sid=secret');
  assert.equal(second.ownEnd, first.ownEnd); // the site's own choice stays
  // Turning `sid` back into a session cookie is the keeper's own write and must not be counted as
  // something the site did.
  assert.deepEqual([second.counters?.rotated, second.counters?.removed], [0, {}]);

  await runOnce(false);
  // The second run's request still carried `sid`, but at that run's end it was a session cookie
  // again and went with the browser.
  assert.equal(cookiesSent.pop(), 'own=1');
  assert.deepEqual(desk.errors, []);
});
