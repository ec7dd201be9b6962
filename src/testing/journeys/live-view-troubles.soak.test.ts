// Live view in the whole application when things go wrong: a second browser, a lost link, a peer that is hostile.
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { inOwnNetwork } from '../desk/own-network';
import { CHAT, MAIL, soon, startWatchedApplication, type WatchedApplication } from '../desk/watched-application';

const LIMIT = { timeout: 240_000 };
/** Gives the test the page's connection, to do with it what the page never would. */
const SEIZE = `{
  const { createDataChannel } = RTCPeerConnection.prototype;
  Object.assign(globalThis, { channels: {}, told: [] });
  RTCPeerConnection.prototype.createDataChannel = function (label) {
    globalThis.pc = this;
    const channel = (channels[label] = createDataChannel.call(this, label));
    channel.addEventListener('message', ({ data }) => told.push(JSON.parse(data).t));
    return channel;
  };
}`;
const VIDEO_BYTES = `pc.getStats().then((all) =>
  [...all.values()].reduce((sum, { type, bytesReceived }) => sum + (type === 'inbound-rtp' ? bytesReceived : 0), 0))`;

inOwnNetwork(import.meta.filename, () => {
  let desk: WatchedApplication;
  beforeAll(async () => {
    desk = await startWatchedApplication();
  }, LIMIT.timeout);
  afterEach(() => desk.endSession(), LIMIT.timeout);
  afterAll(() => desk?.stop());

  async function hostileViewer() {
    const viewer = await desk.newViewer();
    await viewer.page.evaluate(SEIZE);
    return viewer;
  }

  test('a second browser takes over, and the first says so', LIMIT, async () => {
    const [first, second] = [await desk.newViewer(), await desk.newViewer()];
    await first.enter(CHAT);
    await second.enter(CHAT);
    await first.page.getByText('Somebody else has taken over').waitFor();
  });

  test('without the PIN no message and no other channel gets anything, and a flood ends it', LIMIT, async () => {
    const viewer = await hostileViewer();
    const { page } = viewer;
    await viewer.watch('Chat');
    await viewer.code();
    const click = { t: 'm', x: 0.5, y: 0.1, b: 'left', c: 1, mods: { s: false, c: false, a: false, m: false } };
    const tries = JSON.stringify([
      ...['down', 'up'].map((a) => ({ ...click, a })),
      ...[{ t: 'text', s: 'intruder' }, { t: 'cmd', n: 'copy' }, { t: 'switch', account: MAIL }, { t: 'auth_ok' }],
      { t: 'ping', ts: 1 },
    ]);
    await page.evaluate(`for (const one of ${tries}) channels.input.send(JSON.stringify(one))`);
    await soon(() => page.evaluate('told')).toEqual(['auth_required', 'pong']);

    await page.evaluate(
      'globalThis.first = channels.input; void ["files", "input"].map((l) => pc.createDataChannel(l))',
    );
    await soon(() => page.evaluate('[channels.files.readyState, channels.input.readyState]')).toEqual([
      'closed',
      'closed',
    ]);
    expect(await page.evaluate(VIDEO_BYTES)).toBe(0);
    expect(await desk.session()).toMatchObject({ account: CHAT, state: 'connected' });

    await page.evaluate(`setInterval(() => {
      for (let count = 0; count < 10 && first.readyState === 'open'; count++) first.send('{"t":"alive"}');
    }, 20)`);
    expect(await viewer.endReason()).toBe('input_flood');
    expect(await desk.read(CHAT, '[field.value, clicks]')).toEqual(['', []]);
  });

  test('an offer with another fingerprint ends a session that was proven', LIMIT, async () => {
    const viewer = await hostileViewer();
    await viewer.enter(CHAT);
    await viewer.page.evaluate(`fetch('/web/live-view/${(await desk.session())!.sid}/signal', {
      method: 'POST',
      headers: { 'X-HV-Session': localStorage.getItem('hv.session') },
      body: JSON.stringify({
        op: 'offer', seq: 999, restart: true,
        sdp: pc.localDescription.sdp.replace(/sha-256 \\S+/g, 'sha-256 AB' + ':AB'.repeat(31)),
      }),
    }).then(() => {})`);
    expect(await viewer.endReason()).toBe('error');
  });

  test('an offer that gets lost on its way is made again', LIMIT, async () => {
    const viewer = await desk.newViewer();
    await viewer.page.route('**/signal', (route) => route.fulfill({ json: {} }), { times: 1 });
    await viewer.watch('Chat');
    await viewer.page.getByLabel('PIN', { exact: true }).waitFor({ timeout: 60_000 });
  });

  test('the picture goes on while the link is down, and beyond the first lease when it is back', LIMIT, async () => {
    const rig = desk.app.server;
    const viewer = await desk.newViewer();
    const pastFirstLeaseAt = Date.now() + 70_000;
    await viewer.enter(CHAT);
    const reopen = rig.server.mischief.answer('/v1/device/ws', { status: 503 });
    (await rig.link()).cut();
    await desk.read(CHAT, 'document.body.style.background = "#0f0"');
    await viewer.sees(MAIL);
    expect(rig.server.hub.links.list()).toEqual([]);

    const before = rig.frames('live_view').length;
    reopen();
    await soon(() => rig.frames('live_view').slice(before)).toContainEqual(
      expect.objectContaining({ state: 'authorized' }),
    );
    await new Promise((resolve) => setTimeout(resolve, pastFirstLeaseAt - Date.now()));
    await desk.read(CHAT, 'document.body.style.background = ""');
    await viewer.sees(CHAT);
  });

  // Last: it leaves the PIN locked.
  test('guessing locks the PIN, and the page says until when', LIMIT, async () => {
    const viewer = await desk.newViewer();
    await viewer.watch('Chat');
    for (const left of [4, 3, 2, 1]) {
      await viewer.givePin('909091');
      await viewer.page.getByText(`Attempts left: ${left}`).waitFor();
    }
    await viewer.givePin('909091');
    expect(await viewer.endReason()).toBe('pin_locked');
    await viewer.page.getByText('The PIN is locked until').waitFor();
  });
});
