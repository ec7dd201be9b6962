// What the chat engine and the relay add to the encryption itself.
import { closeSync, fsyncSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as mls from 'ts-mls';
import { startTestChat } from '../chat/test-chat';
import { until } from '../desk/private-desktop';
import { type Figure, median } from './figure';
import { privateMemoryMiB } from './processes';

const MESSAGES = 1_000;
const TURNS = 3;

/** One sender and two receivers in this process. Each writes its state to the disk after each message. */
async function timeBareLibrary() {
  const suite = await mls.getCiphersuiteImpl(
    mls.getCiphersuiteFromName('MLS_128_DHKEMX25519_AES128GCM_SHA256_Ed25519'),
  );
  const bytes = (text: string) => new TextEncoder().encode(text);
  const generate = (name: string) =>
    mls.generateKeyPackage(
      { credentialType: 'basic', identity: bytes(name) },
      mls.defaultCapabilities(),
      mls.defaultLifetime,
      [],
      suite,
    );
  const [first, ...guests] = await Promise.all(['a', 'b', 'c'].map(generate));
  const founded = await mls.createGroup(bytes('group'), first!.publicPackage, first!.privatePackage, [], suite);
  const extraProposals = guests.map(
    ({ publicPackage }): mls.Proposal => ({ proposalType: 'add', add: { keyPackage: publicPackage } }),
  );
  const { newState, welcome } = await mls.createCommit(
    { state: founded, cipherSuite: suite },
    { extraProposals, ratchetTreeExtension: true },
  );
  const receivers = await Promise.all(
    guests.map((guest) => mls.joinGroup(welcome!, guest.publicPackage, guest.privatePackage, mls.emptyPskIndex, suite)),
  );

  const folder = mkdtempSync(join(tmpdir(), 'hv-bare-'));
  const file = openSync(join(folder, 'states'), 'w');
  function save(state: mls.ClientState) {
    writeSync(file, mls.encodeGroupState(state));
    fsyncSync(file);
    return state;
  }
  const startedAt = performance.now();
  for (let count = 0, sender = newState; count < MESSAGES; count++) {
    const sent = await mls.createApplicationMessage(sender, bytes(`message ${count}`), suite);
    sender = save(sent.newState);
    for (const [index, state] of receivers.entries()) {
      receivers[index] = save(
        (await mls.processPrivateMessage(state, sent.privateMessage, mls.emptyPskIndex, suite)).newState,
      );
    }
  }
  const tookMs = performance.now() - startedAt;
  closeSync(file);
  rmSync(folder, { recursive: true });
  return tookMs;
}

export async function measure(): Promise<Figure[]> {
  const chat = await startTestChat({ isDirect: true });
  try {
    const [ayu, ...receivers] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi'), chat.enrol('Citra')]);
    const [ours, bare, starts]: [number[], number[], number[]] = [[], [], []];
    for (let turn = 0; turn < TURNS; turn++) {
      bare.push(await timeBareLibrary());
      const conversation_id = await ayu.create('group', receivers);
      for (const receiver of receivers) await receiver.catchUp();
      const startedAt = performance.now();
      for (let count = 0; count < MESSAGES; count++) await ayu.send(conversation_id, `message ${count}`);
      for (const receiver of receivers)
        await until(
          async () => (await receiver.conversation(conversation_id))?.unread === MESSAGES,
          'all messages',
          120_000,
        );
      ours.push(performance.now() - startedAt);
    }
    for (let turn = 0; turn < TURNS; turn++) {
      await ayu.stop();
      const startedAt = performance.now();
      await ayu.start();
      starts.push(performance.now() - startedAt);
    }
    await ayu.catchUp();
    return [
      {
        name: '1,000 messages to two devices',
        unit: 'ms',
        ours: median(ours),
        browsers: median(bare),
        besideName: 'library',
        aim: 'at most 2 times',
      },
      { name: 'start of an engine', unit: 'ms', ours: median(starts) },
      { name: 'memory of an engine', unit: 'MiB', ours: privateMemoryMiB([ayu.engine.pid]) },
    ];
  } finally {
    await chat.stop();
  }
}
