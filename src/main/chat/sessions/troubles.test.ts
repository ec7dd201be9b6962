// Engines that die, servers that are gone, and keys that do not open: nothing is lost or sent twice.
import { appendFileSync, copyFileSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startSessionWorld } from '../../../testing/chat/chat-sessions';
import { ENGINE_FILE } from '../../../testing/chat/engine-process';
import { watchEngines } from '../../../testing/chat/watch-engines';
import { until } from '../../../testing/desk/private-desktop';
import { startTestProxy } from '../../../testing/fixtures/test-gateways';
import { systemTimers } from '../../base/timing/timers';
import { checkEngineIntegrity } from '../engine/engine-location';

let world: Awaited<ReturnType<typeof startSessionWorld>>;
vi.setConfig({ testTimeout: 120_000 });
beforeEach(async () => {
  world = await startSessionWorld();
});
afterEach(async () => {
  expect(await world.stop()).toEqual([]);
});

test('an engine that is killed during a send comes back by itself, and the message arrives once', async () => {
  const { engines, control, engineFactory } = watchEngines();
  const budi = await world.enrol('Budi', { engineFactory, more: { random: () => 0 } });
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  let kills = 0;
  control.beforeCall = (engine, method) => {
    if (method === 'messages.send' && kills++ === 0) setTimeout(engine.kill, 5);
  };
  const answer = await budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Sekali saja' });
  if (!answer.ok) expect(answer).toMatchObject({ error: 'unavailable', detail: 'interrupted', pending: 'uncertain' });
  await until(() => engines.length === 2 && budi.session.state().phase === 'ready', 'the next engine');
  await until(() => budi.session.state().unsent.confirming === 0, 'the confirmation');
  await until(async () => (await sari.texts(conversation_id)).length > 0, 'the message');
  expect(await sari.texts(conversation_id)).toEqual(['Sekali saja']);
  expect(await budi.texts(conversation_id)).toEqual(['Sekali saja']);
});

/** The waits between attempts pass quickly, but not the minute after which an engine counts as sound. */
const fast: typeof systemTimers = {
  ...systemTimers,
  after: (ms, run) => systemTimers.after(ms < 60_000 ? ms / 100 : ms, run),
};

test('six failures in a row wait for the user, whose retry heals', async () => {
  const { control, engineFactory } = watchEngines();
  const budi = await world.enrol('Budi', { engineFactory });
  const again = await world.add({
    accountId: budi.accountId,
    userData: budi.userData,
    engineFactory,
    more: { timers: fast },
  });
  await budi.session.stop();
  control.isBroken = true;
  again.session.start();
  await again.phase('disabled');
  expect(again.session.state().reason).toBe('engine_failed');
  control.isBroken = false;
  await again.requests['hvchat:retryStart']();
  await again.phase('ready');
});

test.each([
  ['at the opening', 1],
  ['later', 24],
])(
  'a history whose damage shows %s can be deleted to begin anew, and comes back from a sound copy',
  async (_when, intactPages) => {
    const budi = await world.enrol('Budi');
    const sari = await world.enrol('Sari');
    const conversation_id = await world.converse(budi, sari.id);
    await budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo' }));
    await until(() => budi.session.state().outbox === 0, 'the delivery');
    await budi.session.stop();
    const file = join(budi.userData, 'hvchat', readdirSync(join(budi.userData, 'hvchat'))[0]!, 'hv.db');
    const sound = readFileSync(file);
    const torn = Buffer.from(sound);
    const from = intactPages * 4_096;
    sound.copy(torn, from + 4_096, from); // each page has the place of the next
    writeFileSync(file, torn);

    const next = await world.add({ accountId: budi.accountId, userData: budi.userData, more: { timers: fast } });
    next.session.start();
    await next.phase('disabled');
    expect(next.session.state().reason).toBe('db_rejected');
    writeFileSync(file, sound);
    await until(async () => {
      const { phase } = next.session.state();
      if (phase === 'disabled') await next.requests['hvchat:retryStart']();
      return phase === 'ready';
    }, 'the history');
    expect(await next.texts(conversation_id)).toEqual(['Halo']);
  },
);

test('a send that is not confirmed before the end is told as lost at the next start', async () => {
  const { control, engineFactory } = watchEngines();
  const budi = await world.enrol('Budi', { engineFactory, more: { random: () => 0 } });
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  control.beforeCall = (engine, method) => {
    if (method !== 'messages.send') return;
    control.isBroken = true;
    engine.kill();
  };
  const answer = await budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Belum pasti' });
  expect(answer).toMatchObject({ pending: 'uncertain' });
  await budi.session.stop();

  const next = await world.add({ accountId: budi.accountId, userData: budi.userData });
  next.session.start();
  await next.phase('ready');
  expect(next.session.state().lostSends).toBe(1);
  await next.requests['hvchat:ackLostSends']();
  await next.session.stop();
  next.session.start();
  await next.phase('ready');
  expect(next.session.state().lostSends).toBe(0);
});

test('without servers the history opens, and what is written waits', async () => {
  const budi = await world.enrol('Budi');
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  await budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Sebelum' }));
  await budi.session.stop();
  await world.rig.restart(async () => {
    budi.session.start();
    await budi.phase('ready');
    expect(await budi.texts(conversation_id)).toEqual(['Sebelum']);
    await budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Saat putus' }));
    await until(() => budi.session.state().outbox === 1, 'the outbox');
  });
  await until(async () => (await sari.texts(conversation_id)).length === 2, 'the message');
  expect(await sari.texts(conversation_id)).toEqual(['Sebelum', 'Saat putus']);
});

test('the chat goes through the proxy of the system, with its login, and follows it when the computer wakes', async () => {
  const [office, home] = await Promise.all([startTestProxy(), startTestProxy()]);
  onTestFinished(home.stop);
  let answer = `HTTPS secure.example:443; PROXY budi:p%40ss%2F1@127.0.0.1:${office.port}`;
  const budi = await world.enrol('Budi', { more: { resolveProxy: async () => answer } });
  expect(office.requests[0]).toContain(`Proxy-Authorization: Basic ${btoa('budi:p@ss/1')}\r\n`);
  answer = `PROXY 127.0.0.1:${home.port}; DIRECT`;
  office.stop();
  budi.wake();
  await until(() => home.requests.length > 0 && budi.session.state().connection === 'connected', 'the other way');
});

test('each broken key has its own reason, and no file is written over', async () => {
  const budi = await world.enrol('Budi');
  await budi.session.stop();
  const [name] = readdirSync(join(budi.userData, 'hvchat'));
  const folder = join(budi.userData, 'hvchat', name!);
  const keyFile = join(folder, 'db-key.bin');
  const key = readFileSync(keyFile);
  const other = await world.enrol('Other');
  await other.session.stop();
  const otherFolder = join(other.userData, 'hvchat', readdirSync(join(other.userData, 'hvchat'))[0]!);

  const breaks: Array<[reason: string, harm: () => void]> = [
    ['key_unavailable', () => writeFileSync(keyFile, 'damaged')],
    ['key_corrupt', () => writeFileSync(keyFile, budi.seal('{"v":2}'))],
    ['key_missing', () => rmSync(keyFile)],
    ['db_rejected', () => copyFileSync(join(otherFolder, 'db-key.bin'), keyFile)],
    [
      'wrong_account',
      () => {
        for (const file of ['hv.db', 'db-key.bin']) copyFileSync(join(otherFolder, file), join(folder, file));
      },
    ],
  ];
  const read = (file: string) => (existsSync(file) ? readFileSync(file).toString('hex') : null);
  for (const [reason, harm] of breaks) {
    harm();
    const before = read(keyFile);
    budi.session.start();
    await budi.phase('disabled');
    expect([budi.session.state().reason, read(keyFile) === before]).toEqual([reason, true]);
    await budi.session.stop();
    writeFileSync(keyFile, key);
  }

  const fresh = await world.add({ accountId: budi.accountId });
  fresh.desk.hasKeyring = false;
  fresh.session.start();
  await fresh.phase('disabled');
  expect(fresh.session.state().reason).toBe('no_keyring');
  fresh.desk.hasKeyring = true;
  fresh.wake();
  await fresh.phase('needs_enroll');
});

test('an engine file that somebody changed is not started', async () => {
  const budi = await world.enrol('Budi');
  await budi.session.stop();
  const changed = join(budi.userData, 'engine');
  copyFileSync(ENGINE_FILE, changed);
  appendFileSync(changed, '\n// changed');
  const sha256 = 'a'.repeat(64);
  expect(await checkEngineIntegrity(changed, sha256)).toBe('mismatch');
  const binary = () => ({ available: true as const, path: changed, sha256 });
  const next = await world.add({ accountId: budi.accountId, userData: budi.userData, binary });
  next.session.start();
  await next.phase('disabled');
  expect(next.session.state().reason).toBe('integrity');
});

test('a chat id that the server no longer knows: a device keeps its history, a newcomer starts over', async () => {
  const budi = await world.enrol('Budi');
  const newcomer = await world.add({ accountId: budi.accountId });
  newcomer.session.start();
  await newcomer.phase('needs_enroll');
  const other = '0f8fad5b-d9cb-469f-a165-70867728950e';
  const profile = { chat_id: other, username: null, display_name: 'Budi', discoverable: true };
  const body = JSON.stringify({ ...profile, username_change_available_at: null });
  world.rig.server.mischief.answer(
    '/v1/desktop/chat/profile',
    (_request, response) => response.setHeader('Content-Type', 'application/json').end(body),
    Number.POSITIVE_INFINITY,
  );
  for (const { requests } of [budi, newcomer]) await requests['hvchat:readProfile']();
  await budi.phase('disabled');
  expect(budi.session.state().reason).toBe('identity_removed');
  expect(existsSync(join(budi.userData, 'hvchat', readdirSync(join(budi.userData, 'hvchat'))[0]!, 'hv.db'))).toBe(true);
  await until(() => newcomer.session.state().accountId === other, 'the new identity');
  await newcomer.phase('needs_enroll');
  expect(await newcomer.requests['hvchat:resetLocalData']()).toMatchObject({ ok: true });
});
