// Real engines: one of them goes on with an old copy of its files, as after a restored backup, or on a second computer.
import { cpSync } from 'node:fs';
import Sqlite from 'better-sqlite3-multiple-ciphers';
import { expect, test } from 'vitest';
import { type ChatDevice, createChatDevice } from '../../testing/chat/chat-device';
import { chatPerTest, soon } from '../../testing/chat/chat-per-test';
import { copyFiles } from '../../testing/chat/copy-files';
import type { TestChat } from '../../testing/chat/test-chat';

let chat: TestChat;
chatPerTest((fresh) => (chat = fresh));

const noWarnings = (devices: ChatDevice[], id: string) =>
  Promise.all(devices.map(async (device) => expect(await device.warningsOf(id)).toEqual([])));

test('what is written after a restored backup reaches everybody, also where members have changed meanwhile', async () => {
  const [ayu, budi, citra] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi'), chat.enrol('Citra')]);
  const direct = await ayu.create('direct', [budi]);
  const group = await ayu.create('group', [budi], 'Club');
  const restore = copyFiles(ayu);
  const later = await budi.create('group', [ayu], 'Later');
  for (const id of [direct, group, later]) {
    await soon(() => ayu.stateOf(id)).toBe('active');
    for (const text of ['1', '2']) await ayu.send(id, text);
    await soon(() => budi.texts(id)).toEqual(['1', '2']);
  }
  await budi.call('conversations.addMembers', { conversation_id: group, accounts: [citra.id] });
  await ayu.catchUp();
  await restore();

  for (const id of [direct, group, later]) {
    await soon(() => ayu.stateOf(id)).toBe('active');
    const sent = [await ayu.send(id, '3'), await ayu.send(id, '4')];
    await soon(() => budi.texts(id)).toEqual(['1', '2', '3', '4']);
    for (const message of sent) await soon(() => ayu.message(id, message)).toMatchObject({ status: 'delivered' });
    await budi.send(id, '5');
    await soon(() => ayu.texts(id)).toEqual(['3', '4', '5']);
    await noWarnings([budi], id);
  }
  await soon(async () => (await ayu.conversation(later))?.title).toBe('Later');
  await soon(() => citra.texts(group)).toEqual(['3', '4', '5']);
  expect([await ayu.warningsOf(direct), await ayu.warningsOf(group)]).toEqual([
    ['messages_missing'],
    ['messages_missing'],
  ]);
});

test('what is written while many conversations come back does not wait for them all', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const ids: string[] = [];
  for (let count = 0; count < 12; count++) ids.push(await ayu.create('group', [budi]));
  const restore = copyFiles(ayu);
  for (const id of ids) await ayu.send(id, 'Lost');
  for (const id of ids) await soon(() => budi.texts(id)).toEqual(['Lost']);

  const written = ids[6]!;
  const steps: string[] = [];
  chat.lieTo(ayu, {
    comeBack(result) {
      if (steps.push('back') === 1) void ayu.send(written, 'Hello');
      return result;
    },
    post(result, { conversationId }) {
      if (conversationId === written) steps.push('sent');
      return result;
    },
  });
  await restore();
  await soon(() => steps.length).toBe(ids.length + 1);
  expect(steps.at(-1)).toBe('back');
  await soon(() => budi.texts(written)).toEqual(['Lost', 'Hello']);
});

test('without a way back a conversation stays readable, and goes on as soon as a member shows one', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const id = await ayu.create('direct', [budi]);
  await ayu.send(id, '1');
  await soon(() => budi.texts(id)).toEqual(['1']);
  await ayu.catchUp();
  const restore = copyFiles(ayu);
  await ayu.send(id, 'lost');
  await soon(() => budi.texts(id)).toEqual(['1', 'lost']);
  let tries = 0;
  const readWayBack = () => {
    tries++;
    return { wayBack: null, accountId: null };
  };
  chat.lieTo(ayu, { readWayBack });
  await restore();
  await soon(() => ayu.conversation(id)).toMatchObject({ state: 'broken', problem: 'commit_missed' });
  await budi.send(id, '2');
  await soon(() => ayu.texts(id)).toEqual(['1', '2']);
  await ayu.catchUp();
  expect([await ayu.stateOf(id), tries]).toEqual(['broken', 2]);

  chat.lieTo(ayu, {});
  await budi.send(id, '3');
  await soon(() => ayu.stateOf(id)).toBe('active');
  await ayu.send(id, '4');
  await soon(() => budi.texts(id)).toEqual(['1', 'lost', '2', '3', '4']);
});

test('what the lost files had posted last is noticed, though nobody has acknowledged it', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const id = await ayu.create('direct', [budi]);
  await ayu.send(id, '1');
  await soon(() => budi.texts(id)).toEqual(['1']);
  await soon(async () => (await ayu.messages(id))[0]).toMatchObject({ status: 'delivered' });
  const restore = copyFiles(ayu);
  await ayu.catchUp();
  chat.lieTo(ayu, { fetch: (result) => ({ ...result, entries: [] }) });
  await ayu.send(id, '2');
  await soon(() => budi.texts(id)).toEqual(['1', '2']);
  chat.lieTo(ayu, {});
  await restore();
  await ayu.send(id, '3');
  await soon(() => budi.texts(id)).toEqual(['1', '2', '3']);
});

test('own messages that the version before had sent last are no sign of old files', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const id = await ayu.create('direct', [budi]);
  await soon(() => budi.stateOf(id)).toBe('active');
  await ayu.catchUp();
  chat.lieTo(ayu, { fetch: (result) => ({ ...result, entries: [] }) });
  await ayu.send(id, '1');
  await soon(() => budi.texts(id)).toEqual(['1']);
  await soon(async () => (await ayu.messages(id))[0]).toMatchObject({ status: 'sent' });
  await ayu.engine.kill();
  const files = new Sqlite(ayu.opening.db_path);
  files.pragma(`key="raw:${ayu.opening.db_key_hex}"`);
  files.exec("UPDATE groups SET json = json_remove(json, '$.placedSeq')"); // it did not write it down
  files.close();

  chat.lieTo(ayu, {});
  await ayu.start();
  await ayu.catchUp();
  await ayu.send(id, '2');
  await soon(() => budi.texts(id)).toEqual(['1', '2']);
  await noWarnings([ayu, budi], id);
});

test('a person who is invited after the backup came back can read along from the first word', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  await ayu.catchUp();
  const restore = copyFiles(ayu);
  // So many that the device has put new key packages in stock.
  for (let count = 0; count < 10; count++) await budi.create('group', [ayu]);
  await ayu.catchUp();
  await restore();
  await ayu.catchUp();
  for (let count = 0; count < 10; count++) {
    const id = await budi.create('group', [ayu]);
    await budi.send(id, 'Hello');
    await soon(() => ayu.texts(id)).toEqual(['Hello']);
  }
});

test('two computers that take turns with one copied folder are told, and go on when their person wants it', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const id = await ayu.create('direct', [budi]);
  await ayu.catchUp();
  await ayu.stop();
  const folder = `${ayu.folder}-elsewhere`;
  cpSync(ayu.folder, folder, { recursive: true });
  const { account, opening } = ayu;
  const copy = createChatDevice({ account, folder, endpoint: opening.endpoint, faults: chat.rig.faults });
  const startCopy = () => copy.start({ db_key_hex: opening.db_key_hex });
  const sent: string[] = [];
  async function write(device: ChatDevice) {
    await soon(async () => (await device.call('status.read', {})).connected).toBe(true);
    await device.catchUp();
    sent.push(`${sent.length}`);
    await device.send(id, sent.at(-1)!);
    await soon(() => budi.texts(id)).toEqual(sent);
    await device.stop();
  }

  await startCopy();
  await write(copy);
  await ayu.start(); // as after a restored backup, for all that anybody can see
  await write(ayu);
  const turns = [
    { device: copy, start: startCopy },
    { device: ayu, start: () => ayu.start() },
  ];
  for (const { device, start } of turns) {
    await start();
    await soon(() => device.events('event.sessionEnded')).toEqual([{ reason: 'session_replaced' }]);
    await device.stop();
    await start();
    await write(device);
  }
});
