/*
 * Drives a running hub from both sides: scripted desktops speak to it over HTTP and sockets, while
 * the tests call its parts directly. Before each test a server starts and one desktop is brought
 * to it; `rig`, `device`, `login` and `link` are shared, and the helpers below read or replace
 * them. A test usually acts on one side and checks what reached the other, waiting for a frame or
 * an ack before it goes on. Long spans pass by shifting the server's clock, whereas pings run on
 * real time and have to be polled for.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import {
  bringDesktop,
  claimCode,
  connect,
  messageEvent,
  newNonce,
  type ScriptedLink,
  serviceEntry,
  type Wire,
} from '../../testing/fixtures/scripted-desktop';
import { startTestServer, type TestServer } from '../../testing/fixtures/test-server';
import { DAY_MS, MINUTE_MS } from '../frame/clock';
import type { Order } from './commands';

let rig: TestServer;
let device: Wire;
let login: Wire;
let link: ScriptedLink;
beforeEach(async () => {
  // Both limits are small on purpose: a third accepted event within a minute is already too many,
  // and a silent link is cut after about two seconds.
  rig = await startTestServer({ hubLimits: { events_per_minute: 2, ping_interval_s: 1 } });
  ({ device, login, link } = await bringDesktop(rig.server, rig.account().id));
});
afterEach(() => rig.stop());

/**
 * Looked up at each call, because `rig` is a new one for each test.
 */
const hub = () => rig.server.hub;
/**
 * Replaces the shared `link`, so a test that still needs the old one must keep it first.
 */
const reconnect = async () => (link = await connect(rig.origin, device.token));
/**
 * Searches the raw bytes of the files directly in the server's folder; subfolders are not entered.
 */
const isOnDisk = (text: string) =>
  readdirSync(rig.folder, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .some(({ name }) => readFileSync(join(rig.folder, name)).includes(text));

test('it tells anybody from which address they come', async () => {
  expect(await (await fetch(`${rig.origin}/v1/ip`)).json()).toEqual({ ip: '127.0.0.1', country: null });
});

describe('pairing', () => {
  test('through the account it names the account and the login; no token is kept in the clear', () => {
    expect(device).toMatchObject({ account_id: login.account.id, desktop_client_id: login.desktop_client_id });
    // The filter leaves the tokens that were found in a file, so a failure shows which one leaked.
    expect([device.token, login.access_token, login.refresh_token].filter(isOnDisk)).toEqual([]);
  });

  test('a code works once, but the same nonce gets the same answer', async () => {
    const [{ code }, nonce] = [hub().pairing.makeCode(rig.account().id), newNonce()];
    // The server handles this claim but its answer gets lost. The code is used up all the same,
    // which is why the next claim, without that nonce, gets 400.
    rig.server.mischief.answer('/v1/device/pair', 'lose_answer', 1);
    await expect(claimCode(rig.origin, code, nonce)).rejects.toThrow();
    expect((await claimCode(rig.origin, code)).status).toBe(400);

    const { status, json } = await claimCode(rig.origin, code, nonce);
    // Unlike pairing through the account, a claim by code is not told whose account it joined.
    expect([status, json.account_id]).toEqual([201, undefined]);
    expect(await (await connect(rig.origin, json.token)).next('hello')).toMatchObject({ device_id: json.device_id });
    // One device comes from the setup and one from the code. A third would mean that the repeated
    // claim had paired again.
    expect(hub().devices.list(rig.account().id)).toHaveLength(2);
  });

  test('guessing is stopped for a while, and a code expires', async () => {
    const { code } = hub().pairing.makeCode(rig.account().id);
    // After ten wrong guesses even the right code gets 429. Eleven minutes later the stop is over,
    // but so is the code's life, hence 400 and not 429.
    for (let guess = 0; guess < 10; guess++) await claimCode(rig.origin, 'AAAAA-AAAAA');
    const stopped = await claimCode(rig.origin, code);
    expect([stopped.status, Number(stopped.headers.get('Retry-After')) > 0]).toEqual([429, true]);
    rig.server.clock.shift(11 * MINUTE_MS);
    expect((await claimCode(rig.origin, code)).status).toBe(400);
  });
});

describe('a link', () => {
  test('needs a token, and is taken over by the next with the same one', async () => {
    await expect(connect(rig.origin, 'hvdev_unknown')).rejects.toThrow('401');
    rig.server.mischief.answer('/v1/device/ws', { status: 503 }, 1);
    await expect(connect(rig.origin, device.token)).rejects.toThrow('503');
    // Kept here because `reconnect` overwrites `link`, and it is the older socket that must be
    // closed with 4001.
    const first = link;
    await reconnect();
    expect((await first.closed)[0]).toBe(4001);
    expect(hub().links.list()).toHaveLength(1);
  });

  test('is cut when the desktop stops answering pings', async () => {
    // A paused socket reads nothing, so no pong goes back. The hub pings at one tick and
    // terminates at the next, well within the ten seconds of polling.
    link.socket.pause();
    await expect.poll(() => hub().links.list(), { timeout: 10_000 }).toEqual([]);
  });

  // Each row holds the type that the closing reason must name and the message that causes it. Text
  // that does not parse, a binary message and a wrong version count as `unknown`; a known type
  // with a bad body is named itself.
  const broken: Array<[string, string | Buffer]> = [
    ['unknown', '{'],
    ['unknown', Buffer.from('{"v":1,"type":"ack"}')],
    ['unknown', '{"v":2,"type":"ack"}'],
    ['call', '{"v":1,"type":"call"}'],
    ['ack', '{"v":1,"type":"ack","command_id":"7"}'],
    ['result', `{"v":1,"type":"result","command_id":"${randomUUID()}","ok":false}`],
    ['inventory', '{"v":1,"type":"inventory"}'],
    ['inbox', '{"v":1,"type":"inbox"}'],
  ];
  test.each(broken)('ends with a protocol error that names %s: %s', async (type, text) => {
    link.socket.send(text);
    expect(await link.closed).toEqual([1008, `protocol error: ${type}`]);
  });

  test('brings the inventory, less its broken entries; the policy follows when it is understood', async () => {
    await link.sendInventory();
    // This first inventory named no features, so no policy may have been sent yet.
    expect(link.unread.map(({ type }) => type)).toEqual(['hello']);
    // Entry 0 fails on its unread count of -1 and entry 1 is kept. Naming the feature for the
    // first time on this link is what brings the policy.
    const ack = await link.sendInventory([serviceEntry('a', { unread: -1 }), serviceEntry('b')], ['automation_policy']);
    expect(ack).toMatchObject({ accepted: 1, rejected: [{ index: 0 }] });
    expect(hub().inventories.of(device.device_id)?.services).toEqual([serviceEntry('b')]);
    expect(Object.keys((await link.next('automation_policy')).whatsapp)).toHaveLength(15);
  });

  test('keeps the services of a newer desktop, without what this server does not know of them', async () => {
    const known = serviceEntry('a');
    const newer = {
      ...known,
      capabilities: [...known.capabilities, 'message.forward'],
      ai: { ...known.ai, forward: true },
      live_view: 'listen',
      colour: 'green',
    };
    expect(await link.sendInventory([newer])).toMatchObject({ accepted: 1, rejected: [] });
    // `toEqual` passes over keys that are undefined, which matters for `live_view`: the unknown
    // 'listen' falls back to undefined and does not cost the service its place.
    expect(hub().inventories.of(device.device_id)?.services).toEqual([known]);
  });
});

describe('a command', () => {
  const order = (more: Partial<Order> = {}): Order => ({
    deviceId: device.device_id,
    type: 'message.send',
    origin: 'ai',
    payload: { to: '6281234', text: 'a private word' },
    ...more,
  });
  // The default for `from` is read at each call, so after a reconnect the answer goes out on the
  // new link.
  const answer = (command_id: string, from = link) => {
    from.send({ type: 'result', command_id, ok: true, result: { status: 'sent' } });
    return from.next('result_ack');
  };
  // Waits until the hub has dropped the link as well; otherwise the next command could still go to
  // the old socket.
  async function hangUp() {
    link.socket.close();
    await expect.poll(() => hub().links.list()).toEqual([]);
  }

  test('outlives a restart, is marked only when it is a repeat, and takes its first result', async () => {
    const delivered = hub().commands.give(order());
    expect((await link.next('command')).command).not.toHaveProperty('delivered_at');
    await hangUp();
    const waiting = hub().commands.give(order());
    await rig.restart();
    await reconnect();
    // The command delivered before the restart comes first and carries the time of that delivery.
    // The one given while the desktop was away comes second, unmarked, as this is its first
    // delivery.
    expect((await link.next('command')).command).toMatchObject({
      command_id: delivered,
      delivered_at: expect.any(String),
    });
    const { command } = await link.next('command');
    expect([command.command_id, command.delivered_at]).toEqual([waiting, undefined]);

    const stranger = await bringDesktop(rig.server, rig.account().id);
    // A second desktop of the same account may not answer for the first, and its attempt must
    // leave the command open for the true result below.
    expect((await answer(waiting, stranger.link)).applied).toBe(false);
    expect([(await answer(waiting)).applied, (await answer(waiting)).applied]).toEqual([true, false]);
    expect(await hub().commands.outcomeOf(waiting)).toEqual({ ok: true, result: { status: 'sent' } });
  });

  test('is delivered with the word that nobody waits for it any more', async () => {
    const impatience = new AbortController();
    const asked = hub().ask(order(), impatience.signal);
    await link.next('command');
    await hangUp();
    // The wait is given up while the desktop is away, so the word can only reach it with the
    // repeated delivery.
    impatience.abort();
    await reconnect();
    expect((await link.next('command')).command.abandoned).toBe(true);
    link.send({ type: 'result', command_id: hub().commands.waitingFor(device.device_id)[0]!.id, ok: true, result: {} });
    await asked;

    const asking = hub().commands.give(order());
    expect((await link.next('command')).command).not.toHaveProperty('abandoned');
    // Nobody who waited before a restart is still there after it, so the repeat counts as
    // abandoned without any abort.
    await rig.restart();
    await reconnect();
    expect((await link.next('command')).command).toMatchObject({ command_id: asking, abandoned: true });
  });

  test.each([
    ['its time is over', () => rig.server.clock.shift(6 * MINUTE_MS), ['timeout', 'expired']],
    ['its device is removed', () => hub().devices.remove(device.device_id), ['interrupted', 'device_offline']],
  ])('tells whether the desktop had it when %s', async (_, end, codes) => {
    // The first command goes out before the link is closed, the second is given after. The
    // expected codes stand in that order, for example 'timeout' for the one delivered and
    // 'expired' for the one that never left.
    const delivered = hub().commands.give(order());
    await hangUp();
    const outcomes = Promise.all([delivered, hub().commands.give(order())].map(hub().commands.outcomeOf));
    end();
    expect(await outcomes).toMatchObject(codes.map((code) => ({ error: { code } })));
  });

  test('that the dashboard asks for twice while it is under way is sent once, as one whose answer was lost', async () => {
    const id = randomUUID();
    const ask = () => hub().ask(order({ origin: 'web', id }));
    // The second request has no id of its own but the same content, so it joins the first while
    // that is under way, and one answer settles both.
    const both = Promise.all([ask(), hub().ask(order({ origin: 'web' }))]);
    await answer((await link.next('command')).command.command_id);
    expect(await both).toMatchObject([{ ok: true }, { ok: true }]);
    // The command is finished by now. Asking again with the same id gets the kept outcome, and the
    // check below proves that nothing more was sent.
    expect(await ask()).toMatchObject({ ok: true });
    expect(link.unread.filter(({ type }) => type === 'command')).toEqual([]);
  });

  test('is taken back from a desktop that stays away', async () => {
    await hangUp();
    const asked = hub().ask(order());
    rig.server.clock.shift(MINUTE_MS);
    expect(await asked).toMatchObject({ error: { code: 'device_offline' } });
    // The command must be gone, or a desktop that returns later would still carry out what was
    // already reported as failed.
    expect(hub().commands.waitingFor(device.device_id)).toEqual([]);
  });

  test.each([
    ['web', 15 * MINUTE_MS],
    ['ai', DAY_MS],
  ] as const)('from %s leaves no trace on the disk after its time', async (origin, keptMs) => {
    const id = hub().commands.give(order({ origin }));
    await answer(id);
    await rig.restart();
    // Stops one minute short of the limit, for 'web' at 14 of 15 minutes, where the text must
    // still be there. The last minute then has to remove it, although the server restarted in
    // between.
    rig.server.clock.shift(keptMs - MINUTE_MS);
    await reconnect();
    expect(isOnDisk('a private word')).toBe(true);
    rig.server.clock.shift(MINUTE_MS);
    await expect.poll(() => isOnDisk('a private word')).toBe(false);
  });
});

test('events are taken once, at the announced pace, and forgotten after a day', async () => {
  const first = messageEvent('a private word');
  const events = [first, first, messageEvent('', { occurred_at: '1.5' }), messageEvent('two'), messageEvent('three')];
  const statuses = [];
  for (const event of events) {
    link.send(event);
    statuses.push((await link.next('event_ack')).status);
  }
  // Only accepted events count towards the limit of 2. Had the duplicate and the invalid one
  // counted too, 'two' would have been refused already.
  expect(statuses).toEqual(['accepted', 'duplicate', 'invalid', 'accepted', 'rate_limited']);
  await link.sendInventory([serviceEntry(first.data.account)]);
  expect(hub().events.list(rig.account().id)).toMatchObject([{ preview: 'a private word' }, { preview: 'two' }]);
  rig.server.clock.shift(DAY_MS);
  await expect.poll(() => isOnDisk('a private word')).toBe(false);
});

test('an inbox follows the desktop while its lease is held', async () => {
  const epoch = randomUUID();
  // Eight repeats reach the shortest chat id the rule allows: 'a' becomes 'aaaaaaaa'.
  const id = (name: string) => name.repeat(8);
  const row = (name: string, unread = 0) => ({ id: id(name), chat: name, unread, preview: null, time: null });
  const shown = () =>
    hub()
      .inboxes.copyOf(device.device_id, 'wa')
      ?.chats.map(({ chat, unread }) => chat + unread);
  // An inbox frame that is taken gets no ack. The inventory sent behind it does, and its ack shows
  // that the hub is past the frame.
  async function report(seq: number, more: object) {
    const scalars = { state: 'ok', reason: null, unread: 0, unread_unit: 'chats', complete: true };
    const rows = { kind: 'delta', chats: [], removed: [], order: null };
    link.send({ type: 'inbox', account: 'wa', epoch, seq, at: new Date().toISOString(), ...scalars, ...rows, ...more });
    await link.sendInventory([], ['inbox']);
  }

  // Nothing is sent yet, as the desktop has not named 'inbox'. The inventory that follows sets the
  // lease going.
  const release = hub().inboxes.watch(device.device_id, 'wa');
  await link.sendInventory([], ['inbox']);
  expect((await link.next('inbox_watch')).watch).toEqual([{ account: 'wa', snapshot: true }]);
  await report(1, { kind: 'snapshot', chats: [row('a'), row('b'), row('c')], order: ['c', 'a', 'b'].map(id) });
  // The copy stood at c, a, b. Taking out a, changing c in its place and adding d at the end gives
  // c2, b0, d0.
  await report(2, { chats: [row('d'), row('c', 2)], removed: [id('a')] });
  expect(shown()).toEqual(['c2', 'b0', 'd0']);

  // Number 3 is skipped, so this delta does not follow on the copy. A snapshot needs no
  // predecessor and mends the gap.
  await report(4, { removed: [id('b')] });
  expect(await link.next('inbox_ack')).toMatchObject({ status: 'resync', seq: 4 });
  await report(5, { kind: 'snapshot', state: 'unavailable', reason: 'permission', order: [] });
  expect(shown()).toEqual([]);

  // Half the lease has passed, which triggers the renewal; the copy is current again, so no
  // snapshot is asked for.
  rig.server.clock.shift(MINUTE_MS);
  expect((await link.next('inbox_watch')).watch).toEqual([{ account: 'wa', snapshot: false }]);
  release();
  expect((await link.next('inbox_watch')).watch).toEqual([]);
  await report(6, {});
  expect([(await link.next('inbox_ack')).status, shown()]).toEqual(['no_watch', undefined]);
});

test('calls are told to their owner alone, and go with the link', async () => {
  const at = new Date().toISOString();
  const state = { state: 'ringing', kind: 'voice', direction: 'incoming', since: at, ended_reason: null };
  link.send({ type: 'call', seq: 1, at, calls: [{ id: 'call-0001', account: 'wa', service: 'whatsapp', ...state }] });
  const known = (accountId: string) =>
    hub()
      .calls.ofOwner(accountId)
      .map(({ account, deviceId }) => [account, deviceId]);
  // Polled, because the test has no ack to wait for after the call frame.
  await expect.poll(() => known(rig.account().id)).toEqual([['wa', device.device_id]]);
  expect(known(randomUUID())).toEqual([]);
  await reconnect();
  expect(known(rig.account().id)).toEqual([]);
});
