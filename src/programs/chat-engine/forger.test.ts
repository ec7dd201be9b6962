// An honest relay, a real engine, and a user whose own program writes into certificates whatever it likes.
import { expect, onTestFinished, test } from 'vitest';
import { loginToSign } from '../../shared/chat/relay-protocol';
import { signUpForChat } from '../../testing/chat/chat-account';
import type { ChatDevice } from '../../testing/chat/chat-device';
import { chatPerTest, soon } from '../../testing/chat/chat-per-test';
import { copyFiles } from '../../testing/chat/copy-files';
import type { TestChat } from '../../testing/chat/test-chat';
import type { Charter } from './groups/contents';
import {
  encrypt,
  foundGroup,
  joinGroup,
  leavesOf,
  makeCommit,
  makeKeyPackage,
  makeWayBack,
  type OwnKeyPackage,
  readKeyPackage,
} from './groups/mls';
import { certify, signList } from './identity/certificates';
import type { Device } from './identity/own-device';
import { newId, newKeyPair, sign } from './identity/signatures';
import { createConnection } from './relay/connection';
import { openSocket } from './relay/open-socket';

/**
 * Replaced through `chatPerTest`, so the helpers below must read it when they run and not keep an
 * earlier one.
 */
let chat: TestChat;
chatPerTest((fresh) => (chat = fresh));

/** Under an identity key that was made up just now. */
function deviceOf(accountId: string) {
  // The certificate is well-formed and rightly signed, but by an identity key that nobody has
  // connected with `accountId`. Passing a friend's account id therefore gives a device that claims
  // to be the friend's and differs in its key alone.
  const [identity, keys] = [newKeyPair(), newKeyPair()];
  const certificate = certify(identity, { accountId, deviceId: newId(), deviceKey: keys.publicKey, since: 1 });
  return { certificate, keys, identity };
}

/**
 * Signs up a real account but speaks to the relay over a bare connection, with no engine in
 * between. The relay thus sees a properly registered and logged-in device, while charters, rosters
 * and certificates inside the encryption are free to be false.
 */
async function startForger(victim: ChatDevice) {
  const account = await signUpForChat(chat.rig, 'Mallory');
  const tokenFor = async (enroll: boolean) => (await account.api('POST', 'chat-token', { enroll })).json.token;
  const self = deviceOf(account.id);
  const { deviceId, deviceKey } = self.certificate;
  const socket = await openSocket({ url: chat.rig.server.chat.url, pins: [] });
  const { ask, close } = createConnection(socket!, { onWake() {}, onEnd() {}, onClose() {} });
  onTestFinished(close);
  // The challenge of `hello` is what `login` signs further down with the device key. The device
  // list has to be registered in between, as it tells the relay which key belongs to this device.
  const { challenge } = await ask('hello', { token: await tokenFor(false) });
  const devices = [{ id: deviceId, key: deviceKey, label: 'Own', addedAt: 0 }];
  const list = signList(self.identity, { accountId: account.id, version: 1, devices });
  await ask('register', { token: await tokenFor(true), isReset: false, list });
  await ask('login', { deviceId, signature: sign(self.keys, loginToSign(challenge)) });
  const own = await makeKeyPackage(self);
  // Lets others add this device to their groups. `putOut` needs the same `own` again to open the
  // welcome that was made for it.
  await ask('addKeyPackages', { packages: [own.data] });
  const victimId = (await victim.call('devices.read', {})).devices[0]!.device_id;

  /** A group with the victim. The relay does not know of it yet. */
  async function found(conversationId: string, founder: Device, more: Partial<Charter>, others: OwnKeyPackage[] = []) {
    // The charter names the founder truthfully until `more`, spread last, overrides it. With `{
    // creatorId: budi.id }` the creator's account is the friend's, while `creatorKey` is still the
    // founder's own.
    const { accountId: creatorId, identityKey: creatorKey } = founder.certificate;
    const charter = { kind: 'group', creatorId, creatorKey, guestId: null, isRecreated: false, createdAt: 0, ...more };
    const { packages } = await ask('claimKeyPackages', { conversationId, deviceIds: [victimId] });
    // The victim's package comes from the relay, whereas those in `others` were made locally and
    // never pass through it.
    const add = await Promise.all([...packages, ...others].map(async ({ data }) => await readKeyPackage(data)));
    const group = await foundGroup(conversationId, founder, charter);
    const keyPackages = add.map((read) => read!.keyPackage);
    return (await makeCommit(group, keyPackages, [], { title: null, newAccountIds: [] }))!;
  }

  /** Founds a conversation with the victim, in which `speaker` says hello. */
  async function invite(founder: Device, more: Partial<Charter> = {}, speaker = founder) {
    const conversationId = newId();
    // A speaker other than the founder gets a leaf of its own in the group, by a key package that
    // the relay never sees.
    const puppet = speaker === founder ? [] : [await makeKeyPackage(speaker)];
    const { state, data, welcome } = await found(conversationId, founder, more, puppet);
    const content = { type: 'text', id: newId(), text: 'hello', replyTo: null, mentions: [] };
    // The puppet joins from the same welcome as the victim, so that its message is encrypted as
    // coming from the puppet's leaf. Without a puppet the founder's state after the commit is
    // used.
    const speaking = puppet[0] ? (await joinGroup(welcome!, puppet[0], speaker))!.state : state;
    const said = await encrypt(speaking, JSON.stringify({ count: 1, sentAt: 0, content }));

    const opening = { peerId: null, replaces: null };
    // The relay hears of the forger and the victim alone. A puppet's leaf is therefore in the
    // group but not among the reported members.
    const members = [deviceId, victimId];
    // The founding commit leads from epoch 0 to epoch 1 and takes the first `seq`, which is why
    // the post below names epoch 1 and has seen 1.
    await ask('commit', { conversationId, epoch: 0, seenSeq: 0, postId: newId(), data, welcome, members, opening });
    const messages = [{ postId: newId(), data: said.data }];
    await ask('post', { conversationId, epoch: 1, seenSeq: 1, messages, mustBeSeen: false });
    await victim.catchUp();
    return conversationId;
  }

  /** Shows whoever has lost the conversation the way into another group of `founder`. */
  async function misguide(conversationId: string, founder: Device, more: Partial<Charter>, into = conversationId) {
    // This second group is never committed at the relay. Only its way back is stored, under the id
    // of the conversation that was lost, while the group itself may bear another id through
    // `into`.
    const { state } = await found(into, founder, more);
    await ask('keepWayBack', { conversationId, epoch: 1, wayBack: await makeWayBack(state) });
  }

  /** Puts somebody out of the victim's group, shows the others the way into what is left, and speaks there. */
  async function putOut(conversationId: string, accountId: string) {
    const { entries } = await ask('fetch', { keptId: 0 });
    const welcome = entries.find((entry) => entry.kind === 'welcome' && entry.conversationId === conversationId)!;
    // The forger enters the group that the victim has founded as an ordinary member, and from that
    // state makes a commit that a member who is not the creator has no right to.
    const { state } = (await joinGroup(welcome.data!, own, self))!;
    const leaves = leavesOf(state).filter((leaf) => leaf.accountId === accountId);
    const left = (await makeCommit(state, [], leaves, { title: null, newAccountIds: [] }))!;
    const [wayBack, said] = [await makeWayBack(left.state), await encrypt(left.state, '')];
    const members = welcome.members!; // as if nobody had gone
    const place = { conversationId, seenSeq: welcome.seq };
    // The commit ends epoch 1, so the message after it names epoch 2. The way back goes along with
    // the commit and leads into the group without the removed account.
    await ask('commit', { ...place, epoch: 1, postId: newId(), data: left.data, welcome: null, members, wayBack });
    await ask('post', { ...place, epoch: 2, messages: [{ postId: newId(), data: said.data }], mustBeSeen: false });
  }
  return { self, invite, misguide, putOut };
}

test('nobody can open a conversation, or speak, in the name of somebody else', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const { self, invite } = await startForger(ayu);
  const withAyu = { kind: 'direct', guestId: ayu.id } as const;
  // An honest invitation comes through. Without this check, the refusals below could just as well
  // come from a helper that never delivers anything.
  expect(await ayu.texts(await invite(self))).toEqual(['hello']);

  const real = await ayu.create('direct', [budi]);
  const unmet = () => deviceOf(crypto.randomUUID());
  const forgeries: Array<[string, Device, Partial<Charter>]> = [
    ['as a friend', deviceOf(budi.id), withAyu],
    ['as one whom she has not met', unmet(), withAyu],
    ['naming a friend as its creator', self, { creatorId: budi.id }],
  ];
  for (const [name, founder, charter] of forgeries)
    expect.soft(await ayu.conversation(await invite(founder, charter)), name).toBeUndefined();
  // The forged direct conversation in the friend's name must not disturb the real one.
  expect.soft(await ayu.stateOf(real)).toBe('active');

  // Here the forger founds the group under its own name, so the conversation does open. Only the
  // puppet's words must be left out, and the unreported leaf must be warned of.
  for (const puppet of [deviceOf(budi.id), unmet()]) {
    const id = await invite(self, {}, puppet);
    expect.soft(await ayu.texts(id)).toEqual([]);
    expect.soft(await ayu.warningsOf(id)).toContain('roster_mismatch');
  }
});

test('nobody leads a device with old files into a group in the name of somebody else', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const { self, invite, misguide } = await startForger(ayu);
  await ayu.catchUp();
  // Copied before any invitation, so that after `restore` the device knows none of these
  // conversations and depends on the way back that the relay holds.
  const restore = copyFiles(ayu);
  // Each has a name, the founder of the false group, changes to its charter, the state expected in
  // the end and the id of the group led into. No state means that the conversation must not appear
  // at all.
  const ways: Array<[string, Device, Partial<Charter>, state?: string, into?: string]> = [
    ['with a friend as guide', deviceOf(budi.id), {}],
    ['naming a friend as its creator', self, { creatorId: budi.id }],
    ['in which only two others belong', self, { kind: 'direct', guestId: budi.id }],
    ['that is another one', self, {}, undefined, newId()],
    ['in the own name', self, {}, 'active'],
  ];
  const ids: string[] = [];
  for (const [, founder, charter, , into] of ways) {
    const id = await invite(self);
    await misguide(id, founder, charter, into);
    ids.push(id);
  }
  await restore();
  // The last way is the honest one and must work. Waiting for it shows that comebacks do run, and
  // the further `catchUp` comes before the others are judged.
  await soon(() => ayu.stateOf(ids.at(-1)!)).toBe('active');
  await ayu.catchUp();
  for (const [index, [name, , , state]] of ways.entries())
    expect.soft((await ayu.conversation(ids[index]!))?.state, name).toBe(state);
});

test('who has not founded a group puts nobody out of it, also when the others start anew', async () => {
  const [ayu, budi] = await Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
  const { self, putOut } = await startForger(ayu);
  const id = await ayu.create('group', [budi, { id: self.certificate.accountId }]);
  await putOut(id, budi.id);
  // The first pass looks at the running engine, the next two at one that was started again from
  // its files. Neither a restart nor the way back on offer may turn `broken` into `active`.
  for (let starts = 0; starts < 3; starts++) {
    await ayu.catchUp();
    expect(await ayu.conversation(id)).toMatchObject({ state: 'broken', problem: 'commit_invalid' });
    await ayu.stop();
    await ayu.start();
  }
});
