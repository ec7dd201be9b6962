// Long trials with real engines: kills of engines and relay, and a group whose members keep changing.
import { spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { type ChatDevice, newMessageId } from '../../testing/chat/chat-device';
import { soon } from '../../testing/chat/chat-per-test';
import { copyFiles } from '../../testing/chat/copy-files';
import { startTestChat } from '../../testing/chat/test-chat';

const KILLS = 80;
const CHANGES = 300;
const RESTORES = 60;
const SERVER = join(import.meta.dirname, '../../../dist/server/main.js');

const anyOf = <Item>(items: readonly Item[]) => items[randomInt(items.length)]!;

async function startChat() {
  const chat = await startTestChat({ isDirect: true });
  onTestFinished(async () => expect(await chat.stop()).toEqual([]));
  return chat;
}

async function startWithFour() {
  const chat = await startChat();
  const [ayu, budi, citra, dewi] = await Promise.all([
    chat.enrol('Ayu'),
    chat.enrol('Budi'),
    chat.enrol('Citra'),
    chat.enrol('Dewi'),
  ]);
  return { chat, ayu, budi, citra, dewi };
}

test('engines and relay are killed at random, and every accepted send arrives once and in order', async () => {
  const { chat, ayu, budi, citra, dewi } = await startWithFour();
  const devices = [ayu, await chat.link(ayu), budi, citra];
  const id = await ayu.create('group', [budi, citra]);
  for (const device of devices) await soon(() => device.stateOf(id)).toBe('active');
  const accepted = devices.map((): string[] => []);
  let isKilling = true;
  let commits = 0;

  async function sendOnAndOn(device: ChatDevice, index: number) {
    const sent = accepted[index]!;
    while (isKilling) {
      // As the core does: when the outcome is unclear, the same id again.
      const message = { conversation_id: id, client_msg_id: newMessageId(), text: `${index} ${sent.length}` };
      while (!(await device.attempt('messages.send', message)).ok) await sleep(20);
      sent.push(message.text);
      await sleep(randomInt(300));
    }
  }

  async function commitOnAndOn() {
    while (isKilling) {
      const added = await anyOf(devices).attempt('conversations.addMembers', {
        conversation_id: id,
        accounts: [dewi.id],
      });
      const removed = await ayu.attempt('conversations.removeAccount', { conversation_id: id, account_id: dewi.id });
      commits += Number(added.ok) + Number(removed.ok);
      await sleep(randomInt(1_000));
    }
  }

  async function startRelay() {
    const words = [SERVER, '--folder', chat.rig.folder, '--port', String(chat.rig.server.port)];
    const relay = spawn(process.execPath, words, { stdio: ['ignore', 'pipe', 'pipe', 'ipc'] });
    relay.stderr!.on('data', (text) => chat.rig.faults.push(String(text)));
    await once(relay.stdout!, 'data');
    for (const device of [...devices, dewi]) await device.call('network.nudge', {});
    return async () => {
      relay.kill('SIGKILL');
      await once(relay, 'exit');
    };
  }

  await chat.rig.restart(async () => {
    let killRelay = await startRelay();
    const working = Promise.all([...devices.map(sendOnAndOn), commitOnAndOn()]);
    for (let kill = 0; kill < KILLS; kill++) {
      await sleep(randomInt(900));
      if (randomInt(4) === 0) {
        await killRelay();
        killRelay = await startRelay();
      } else {
        const device = anyOf(devices);
        await device.engine.kill();
        expect(await device.start()).toMatchObject({ ok: true });
      }
    }
    isKilling = false;
    await working;
    await killRelay();
  });

  for (const device of devices) await device.call('network.nudge', {});
  for (const device of devices) {
    await soon(() => device.call('status.read', {})).toMatchObject({ outbox: 0 });
    await soon(async () => (await device.texts(id)).length).toBe(accepted.flat().length);
    const texts = await device.texts(id);
    expect(accepted.map((_, index) => texts.filter((text) => text.startsWith(`${index} `)))).toEqual(accepted);
    expect(await device.conversation(id)).toMatchObject({ state: 'active', warnings: [] });
  }
  console.log(`${KILLS} kills, ${accepted.flat().length} messages, ${commits} changes of members`);
});

test('old copies of files come back at random, and what is sent arrives, unless its sender has lost it too', async () => {
  const { chat, ayu, budi, citra, dewi } = await startWithFour();
  const devices = [ayu, await chat.link(ayu), budi, citra];
  const [direct, group] = [await ayu.create('direct', [budi]), await ayu.create('group', [budi, citra])];
  const conversationsOf = (device: ChatDevice) => (device === citra ? [group] : [direct, group]);
  const areAllActive = async (device: ChatDevice) => {
    for (const id of conversationsOf(device)) await soon(() => device.stateOf(id)).toBe('active');
  };
  await Promise.all(devices.map(areAllActive));

  type Sent = { id: string; sender: ChatDevice; text: string; askedAt: number; acceptedAt: number };
  const now = () => performance.now();
  let looks = 0;
  let changes = 0;

  async function sendUntil(isOver: () => boolean, sent: Sent[]) {
    const sendOnAndOn = async (sender: ChatDevice) => {
      while (!isOver()) {
        const [id, text, askedAt] = [anyOf(conversationsOf(sender)), newMessageId(), now()];
        const message = { conversation_id: id, client_msg_id: newMessageId(), text };
        if ((await sender.attempt('messages.send', message)).ok)
          sent.push({ id, sender, text, askedAt, acceptedAt: now() });
        await sleep(randomInt(400));
      }
    };
    const changeOnAndOn = async () => {
      const at = { conversation_id: group };
      while (!isOver()) {
        const added = await anyOf(devices).attempt('conversations.addMembers', { ...at, accounts: [dewi.id] });
        const removed = await (randomInt(2)
          ? ayu.attempt('conversations.removeAccount', { ...at, account_id: dewi.id })
          : dewi.attempt('conversations.leave', at));
        changes += Number(added.ok) + Number(removed.ok);
        await sleep(randomInt(1_000));
      }
    };
    await Promise.all([...devices.map(sendOnAndOn), changeOnAndOn()]);
  }

  for (let round = 0; round < RESTORES; round++) {
    const sent: Sent[] = [];
    const lost = new Map<ChatDevice, { from: number; to: number }>();
    let isOver = false;
    const sending = sendUntil(() => isOver, sent);
    // Now and then two at once.
    const restored = new Set([anyOf(devices), anyOf(devices)].slice(randomInt(2)));
    const goBack = async (device: ChatDevice) => {
      await sleep(randomInt(1_000));
      const from = now();
      const restore = copyFiles(device);
      await sleep(randomInt(1_500));
      await restore();
      await soon(() => device.attempt('network.nudge', {})).toMatchObject({ ok: true });
      await soon(async () => (await device.call('status.read', {})).connected).toBe(true);
      await device.catchUp();
      await areAllActive(device);
      lost.set(device, { from, to: now() });
    };
    await Promise.all([...restored].map(goBack));
    await sleep(randomInt(1_000));
    isOver = true;
    await sending;

    for (const device of devices) await soon(() => device.call('status.read', {})).toMatchObject({ outbox: 0 });
    for (const reader of devices) {
      const due = sent.filter(({ id, sender, askedAt, acceptedAt }) => {
        const [gone, missed] = [lost.get(sender), lost.get(reader)];
        const isClaimed = !gone || acceptedAt < gone.from || askedAt > gone.to;
        return conversationsOf(reader).includes(id) && isClaimed && (!missed || askedAt > missed.to);
      });
      looks += due.length;
      for (const id of conversationsOf(reader)) {
        const wanted = due.filter((one) => one.id === id).map(({ text }) => text);
        await soon(async () => {
          const texts = await reader.texts(id);
          return wanted.filter((text) => !texts.includes(text));
        }).toEqual([]);
        const kinds = new Set(await reader.warningsOf(id));
        expect([...kinds].filter((kind) => kind !== 'messages_missing')).toEqual([]);
      }
    }
  }
  console.log(`${RESTORES} rounds of old copies, ${looks} messages looked for, ${changes} changes of members`);
});

test('after many random adds, removes, leaves and revoked devices, all still read each other', async () => {
  const chat = await startChat();
  const people = await Promise.all(Array.from({ length: 9 }, (_, index) => chat.enrol(`Person ${index}`)));
  const creator = people[0]!;
  const id = await creator.create('group', people.slice(1, 5));
  const at = { conversation_id: id };
  const inside = new Set(people.slice(0, 5));
  const seconds = new Map<ChatDevice, ChatDevice>();
  const devicesInside = () => [...inside].flatMap((first) => [first, seconds.get(first) ?? []].flat());

  async function toggleSecondDevice(first: ChatDevice) {
    const second = seconds.get(first);
    if (!second) return void seconds.set(first, await chat.link(first));
    await first.call('devices.revoke', { device_id: (await first.call('devices.read', {})).devices[1]!.device_id });
    await second.stop();
    seconds.delete(first);
  }

  async function allReadEachOther(round: number) {
    const devices = devicesInside();
    for (const device of devices) await device.catchUp();
    for (const device of devices)
      await soon(() => device.conversation(id)).toMatchObject({ state: 'active', warnings: [] });
    await Promise.all(devices.map((device, index) => device.send(id, `${round}: ${index}`)));
    for (const device of devices) {
      await soon(async () => (await device.texts(id)).filter((text) => text.startsWith(`${round}: `)).length).toBe(
        devices.length,
      );
    }
  }

  for (let change = 1; change <= CHANGES; change++) {
    const person = anyOf(people.slice(1));
    if (!inside.has(person)) {
      await anyOf([...inside]).call('conversations.addMembers', { ...at, accounts: [person.id] });
      inside.add(person);
    } else {
      if (randomInt(2)) await person.call('conversations.leave', at);
      else await creator.call('conversations.removeAccount', { ...at, account_id: person.id });
      inside.delete(person);
    }
    if (change % 20 === 10) await toggleSecondDevice(anyOf(people));
    if (change % 50 === 0) await allReadEachOther(change);
  }
  for (const outsider of people.filter((person) => !inside.has(person))) {
    expect((await outsider.texts(id)).filter((text) => text.startsWith(`${CHANGES}: `))).toEqual([]);
  }
});

test('a flood of the longest messages arrives whole, and can be read page by page', async () => {
  const chat = await startChat();
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const id = await ayu.create('direct', [budi]);
  await Promise.all(Array.from({ length: 70 }, () => ayu.send(id, '\u0001'.repeat(32_000))));
  await soon(() => budi.conversation(id)).toMatchObject({ unread: 70 });
  expect(await budi.messages(id)).toHaveLength(70);
});
