// The hub's side of live view, between a desktop and browsers that the test plays.
import { createInterface } from 'node:readline';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { parseLiveViewHubFrame } from '../../shared/sharing/live-view-frames';
import type { ViewerMember } from '../../shared/sharing/live-view-member';
import { bringDesktop, call, connect, serviceEntry, type Wire } from '../../testing/fixtures/scripted-desktop';
import { startTestServer, type TestServer } from '../../testing/fixtures/test-server';
import { HOUR_MS, isoTime, SECOND_MS } from '../frame/clock';

/**
 * The mode each account allows decides what a test can ask of it: 'full' grants control, 'seen'
 * grants only view even when control is wished, and 'closed' is refused with permission_denied.
 */
const SERVICES = [
  serviceEntry('full', { live_view: 'control' }),
  serviceEntry('seen', { live_view: 'view' }),
  serviceEntry('closed', { live_view: 'off' }),
];
const FEATURES = ['live_view', 'live_view.team'];
/**
 * With these values nothing stands in the way of a session. The tests of refusals spread this
 * object and change one field, so that a single obstacle is at work.
 */
const ON = { enabled: true, pin_set: true, pin_locked_until: null };
const OFFER = { op: 'offer', seq: 1, sdp: 'v=0\r\no=viewer', restart: false };

let rig: TestServer;
let desk: Awaited<ReturnType<typeof bringDesktop>>;
let deviceId: string;
beforeEach(async () => {
  rig = await startTestServer();
  desk = await bringDesktop(rig.server, rig.account().id);
  deviceId = (await rig.link()).device.id;
  await desk.link.sendInventory(SERVICES, FEATURES, { live_view: ON });
});
afterEach(async () => {
  await rig.stop();
  // Checked after the stop, so that faults raised while the server shuts down count as well.
  expect(rig.faults).toEqual([]);
});

/** The next frame, as the application would read it. */
async function heard(): Promise<Wire> {
  // Frames come in the order in which the hub sent them, and each call takes one. A test that
  // leaves a frame unread gets it at its next call instead of the one it waits for.
  const read = parseLiveViewHubFrame(await desk.link.next('live_view'));
  expect(read).toMatchObject({ ok: true });
  // The expectation above has already failed the test if the frame could not be read. The check of
  // `ok` here only narrows the type.
  return read.ok && read.frame;
}
const say = (sid: string, fields: object) => desk.link.send({ type: 'live_view', sid, ...fields });

async function dropLink() {
  // The socket is cut without a closing handshake, as when a network fails. The poll then waits
  // until the hub has dropped the link, so that a signal sent next finds no desktop there.
  desk.link.socket.terminate();
  await expect.poll(() => rig.server.hub.links.list()).toEqual([]);
}
async function bringLinkBack() {
  // The new link replaces the old one in `desk`, because `heard` and `say` look up `desk.link` at
  // each call. The token is the same, so the hub sees the same desktop come back.
  desk.link = await connect(rig.origin, desk.device.token);
  await desk.link.sendInventory(SERVICES, FEATURES, { live_view: ON });
}

async function openBrowser(accountId = rig.account().id) {
  // The secret travels in the fragment of the handoff address. Posting it yields the two things
  // that a signed-in browser must show: a cookie from the header and a session key from the body.
  const secret = rig.server.handoffs.make(accountId, '/').url.split('#c=')[1];
  const entered = await call(rig.origin, '/web/handoff', { body: { secret } });
  // The user agent names Chrome, Safari and Edg together. The start frame has to call this browser
  // Edge on Windows, so the more specific name must win.
  const headers = {
    Cookie: entered.headers.get('Set-Cookie')!.split(';')[0]!,
    'X-HV-Session': entered.json.key,
    'User-Agent': 'Mozilla/5.0 (Windows NT 10.0) Chrome/150.0 Safari/537.36 Edg/150.0',
  };
  const ask = (path: string, body?: object) => call(rig.origin, `/web/${path}`, { headers, body });
  // The wish is for control whatever the account. When less is granted, the hub has lowered it,
  // not the test.
  const wish = (account: string) => ({ deviceId, account, mode: 'control' });

  async function watch(account = 'full') {
    // This answer is a stream that stays open as long as the session, one JSON object to a line.
    // It is therefore read line by line and not awaited as a whole.
    const response = await fetch(`${rig.origin}/web/live-view`, {
      method: 'POST',
      headers,
      body: JSON.stringify(wish(account)),
    });
    const input = Readable.fromWeb(response.body as never);
    const lines = createInterface({ input })
      .on('error', () => {}) // the server has stopped
      [Symbol.asyncIterator]();
    const next = async (): Promise<Wire> => JSON.parse((await lines.next()).value);
    // The first line describes the session and is taken off here, so `next` gives a test only what
    // happens afterwards.
    const { sid, iceServers, worksThere } = await next();
    const signal = (body: object) => ask(`live-view/${sid}/signal`, body);
    // Destroying the input gives up the response body, which the hub must notice as the viewer
    // leaving. No request to end the session is sent.
    return { sid, iceServers, worksThere, next, signal, leave: () => input.destroy() };
  }
  return { ask, watch, refusalFor: async (account: string) => (await ask('live-view', wish(account))).code };
}

/**
 * Walks both ends through the opening: the browser asks, the desktop hears the start, reports
 * ready, and the browser hears that. Each of these messages is consumed here, so a test goes on
 * with nothing left to read. `start` is kept for comparing ids and times.
 */
async function readySession() {
  const browser = await openBrowser();
  const viewer = await browser.watch();
  const start = await heard();
  say(viewer.sid, { op: 'state', state: 'ready', mode: 'control' });
  expect(await viewer.next()).toMatchObject({ state: 'ready' });
  return { ...browser, ...viewer, start };
}
type ReadySession = Awaited<ReturnType<typeof readySession>>;

test('passes the signals of both ends on, renews the lease, and remembers the session', async () => {
  const { sid, start, iceServers, next, signal, leave, ask, watch } = await readySession();
  expect((await desk.link.next('hello')).features).toContain('live_view');
  expect(start).toMatchObject({ sid, account: 'full', service: 'whatsapp', redeliver: false, ice_servers: iceServers });
  expect(start.viewer).toMatchObject({ ua_family: 'Edge', os: 'Windows', new_browser: true, member: null });

  // The added sid, type and pin must not reach the desktop: the rule for a viewer's signals does
  // not name them. The frame is compared below with `toEqual` and without the parser of `heard`,
  // so a single extra field would fail the test.
  await signal({ ...OFFER, sid: 'another', type: 'command', pin: '482916' });
  expect(await desk.link.next('live_view')).toEqual({ v: 1, type: 'live_view', sid, ...OFFER });
  say(sid, { op: 'answer', sdp: 'v=0\r\no=desktop' });
  // Being authorized also counts for later. The session is stored as such when it ends, which is
  // why the second start below has `new_browser: false` for the same browser.
  say(sid, { op: 'state', state: 'authorized' });
  expect([await next(), await next()]).toMatchObject([{ sdp: 'v=0\r\no=desktop' }, { state: 'authorized' }]);

  rig.server.clock.shift(20 * SECOND_MS);
  const lease = await heard();
  // The lease has to move on by at least the 20 seconds that the clock jumped, while `expires_at`
  // stays where it was. Renewing keeps a session going but does not lengthen its greatest life.
  expect(Date.parse(lease.lease_until) - Date.parse(start.lease_until)).toBeGreaterThanOrEqual(20 * SECOND_MS);
  expect(lease.expires_at).toBe(start.expires_at);

  leave();
  expect(await heard()).toMatchObject({ op: 'end', reason: 'viewer_left' });
  expect((await ask('live-view')).json.past).toMatchObject([{ sid, service: 'WhatsApp', reason: 'viewer_left' }]);
  const second = await watch();
  expect((await heard()).viewer.new_browser).toBe(false);
  // Each session has a relay login of its own, so the credential of the first is no use in the
  // second.
  expect(second.iceServers[0].credential).not.toBe(iceServers[0].credential);
});

// Each row is spread over a working inventory. The first adds `web_control` beside it, the others
// replace `live_view` with a changed copy. The lock is set an hour ahead when the rows are built,
// which leaves time for the test to run.
test.each<[string, object]>([
  ['web_control_off', { web_control: false }],
  ['live_view_off', { live_view: { ...ON, enabled: false } }],
  ['no_pin', { live_view: { ...ON, pin_set: false } }],
  ['pin_locked', { live_view: { ...ON, pin_locked_until: isoTime(Date.now() + HOUR_MS) } }],
])('says why not: %s', async (obstacle, more) => {
  await desk.link.sendInventory(SERVICES, FEATURES, { live_view: ON, ...more });
  const { ask, refusalFor } = await openBrowser();
  // The obstacle is told twice: in the list, where the computer stays visible but offers no
  // services, and as the code of the refusal.
  expect((await ask('live-view')).json.computers).toMatchObject([{ obstacle, services: [] }]);
  expect(await refusalFor('full')).toBe(obstacle);
});

test('a stranger, another browser and another desktop get nothing', async () => {
  const { sid, next, refusalFor } = await readySession();
  const { id } = rig.server.accounts.create({ email: 'other@example.org', name: 'Other' });
  const stranger = await openBrowser(id);
  // The owner learns that the service is not permitted. The stranger below gets not_found for the
  // same computer, and so does not learn that it exists.
  expect(await refusalFor('closed')).toBe('permission_denied');
  expect(await stranger.refusalFor('full')).toBe('not_found');
  // Without a login the answer is 401. With one it is 404 for everybody but the browser that
  // opened the session, also for a second browser of the same account.
  expect((await call(rig.origin, `/web/live-view/${sid}/signal`, { body: OFFER })).status).toBe(401);
  for (const { ask } of [stranger, await openBrowser()]) {
    for (const way of ['signal', 'end']) expect((await ask(`live-view/${sid}/${way}`, OFFER)).status).toBe(404);
  }
  const { link } = await bringDesktop(rig.server, id);
  // The sid is the right one but the link belongs to another account. Had the forged answer been
  // passed on, `next` below would give it instead of the end.
  link.send({ type: 'live_view', sid, op: 'answer', sdp: 'v=0\r\no=forged' });
  await link.sendInventory();
  say(sid, { op: 'state', state: 'ended', reason: 'user_stopped' });
  expect(await next()).toEqual({ op: 'end', reason: 'user_stopped' });
  expect((await stranger.ask('live-view')).json.past).toEqual([]);
});

test('a member gets what the team gives, with a PIN of their own, and no longer than that', async () => {
  const { id } = rig.server.accounts.create({ email: 'member@example.org', name: 'Member' });
  // The team gives control, while the desktop's own setting for 'seen' is view. The lower of the
  // two holds, so the list further down shows view.
  const member: ViewerMember = { id, services: [{ account: 'seen', mode: 'control' }] };
  const shares = [{ deviceId, member }];
  // The function reads `shares` each time it is asked. `give` can therefore replace the entry in
  // the same array, and `review` makes the hub compare the running sessions with it.
  rig.server.liveView.admitMembers((accountId) => (accountId === id ? shares : []));
  const { ask, watch, refusalFor } = await openBrowser(id);
  const pinned = { enabled: true, member_pins: [id], member_pin_locks: [] };
  const until = isoTime(Date.now() + HOUR_MS);
  const cases: Array<[string, object]> = [
    ['no_member_pin', { enabled: true, member_pins: [], member_pin_locks: [] }],
    ['pin_locked', { ...pinned, member_pin_locks: [{ id, until }] }],
    ['team_off', { ...pinned, enabled: false }],
  ];
  for (const [obstacle, team] of cases) {
    await desk.link.sendInventory(SERVICES, FEATURES, { live_view: ON, team });
    expect(await refusalFor('seen')).toBe(obstacle);
  }
  // The owner has no PIN here, yet the member gets in, because for a member only `member_pins`
  // counts.
  await desk.link.sendInventory(SERVICES, FEATURES, { live_view: { ...ON, pin_set: false }, team: pinned });
  expect((await ask('live-view')).json.computers[0].services).toMatchObject([{ account: 'seen', mode: 'view' }]);
  expect(await refusalFor('full')).toBe('permission_denied');
  const { sid, next } = await watch('seen');
  expect((await heard()).viewer.member).toEqual(member);

  const give = (...services: ViewerMember['services']) => {
    shares[0] = { deviceId, member: { id, services } };
    rig.server.liveView.review();
  };
  // 'full' is added and 'seen' stays as it was.
  give({ account: 'full', mode: 'view' }, { account: 'seen', mode: 'control' });
  say(sid, { op: 'state', state: 'ready', mode: 'view' });
  expect(await next()).toMatchObject({ state: 'ready' }); // more was given, which ends nothing
  // 'seen' is still shared, but narrowed from control to view. That ends the session, although the
  // desktop allowed no more than view from the start.
  give({ account: 'seen', mode: 'view' });
  expect(await heard()).toMatchObject({ op: 'end', reason: 'permission_revoked' });
});

test('whoever works there is named, and stays until the next one has proven their PIN', async () => {
  const first = await readySession();
  const viewer = async () => (await first.ask('live-view')).json.computers[0].viewer;
  expect(await viewer()).toBeNull();
  say(first.sid, { op: 'state', state: 'authorized' });
  // Waiting for this line makes sure that the hub has taken in the new state before the list is
  // asked for again.
  expect(await first.next()).toMatchObject({ state: 'authorized' });
  expect(await viewer()).toBe('Tester');

  const second = await (await openBrowser()).watch();
  expect([second.worksThere, (await heard()).sid]).toEqual(['Tester', second.sid]);
  // The second browser has opened a session but given no PIN yet, so the first must still get its
  // signals through. Only the second one's authorized state replaces it.
  await first.signal(OFFER);
  expect(await heard()).toMatchObject({ op: 'offer', sid: first.sid });
  say(second.sid, { op: 'state', state: 'authorized' });
  expect(await first.next()).toEqual({ op: 'end', reason: 'replaced' });
});

// In the row 'replaced' the first session is merely ready, not authorized. It then gives way as
// soon as another browser starts to watch, without waiting for a PIN.
test.each<[string, (session: ReadySession) => unknown]>([
  ['ended_from_web', ({ ask, sid }) => ask(`live-view/${sid}/end`, {})],
  ['replaced', async () => (await openBrowser()).watch()],
  ['session_revoked', ({ ask }) => ask('sign-out', {})],
  ['expired', () => rig.server.clock.shift(2 * HOUR_MS)],
])('both ends hear of %s', async (reason, cause) => {
  const session = await readySession();
  await cause(session);
  expect(await session.next()).toEqual({ op: 'end', reason });
  let frame = await heard();
  // A jump of the clock can make a renewal due before the end, as in the row 'expired'. One lease
  // is passed over; a second would fail the test.
  if (frame.op === 'lease') frame = await heard();
  expect(frame).toMatchObject({ op: 'end', sid: session.sid, reason });
});

test('a desktop that never answers is given up', async () => {
  const { next } = await (await openBrowser()).watch();
  // The same 20 seconds only renew the lease of a session that is ready. Here the desktop has
  // reported no state, so they use up the time allowed for connecting.
  rig.server.clock.shift(20 * SECOND_MS);
  expect(await next()).toEqual({ op: 'end', reason: 'connect_timeout' });
});

test('a desktop that comes back gets the start again and what it missed, also an end', async () => {
  const { sid, signal, next } = await readySession();
  await dropLink();
  // The desktop is away, so the hub has to keep this offer. On return the start comes first,
  // marked `redeliver`, and the offer after it, since a signal means nothing to a desktop that
  // does not know the session.
  await signal(OFFER);
  await bringLinkBack();
  expect([await heard(), await heard()]).toMatchObject([{ op: 'start', sid, redeliver: true }, OFFER]);

  await dropLink();
  // After 90 seconds without a desktop the session is given up. The viewer hears it at once, the
  // desktop only when it is back, so that it does not hold on to a session that is over.
  rig.server.clock.shift(90 * SECOND_MS);
  expect(await next()).toEqual({ op: 'end', reason: 'desktop_offline' });
  await bringLinkBack();
  expect(await heard()).toMatchObject({ op: 'end', sid, reason: 'desktop_offline' });
});

test('a flood of signals is cut off, and does not silence the desktop', async () => {
  const { sid, signal, next } = await readySession();
  // Of 70 signals sent together 60 are accepted and 10 refused. The session lives on, and the
  // desktop's own frames are not held back by what the viewer has used up.
  const answers = await Promise.all(Array.from({ length: 70 }, () => signal(OFFER)));
  expect(answers.filter(({ status }) => status === 200)).toHaveLength(60);
  say(sid, { op: 'restart_request', reason: 'failed' });
  expect(await next()).toMatchObject({ op: 'restart_request' });
});
