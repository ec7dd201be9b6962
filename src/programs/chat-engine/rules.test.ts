// What a dishonest member cannot do. The relay would stop some of it, but the relay may be in on it.
import { decodeKeyPackage } from 'ts-mls/keyPackage.js';
import { expect, test } from 'vitest';
import type { DeviceList } from '../../shared/chat/relay-protocol';
import type { Charter } from './groups/contents';
import * as mls from './groups/mls';
import { decideCondition, decideUpkeep, isSoundRoster, mayRemove } from './groups/roster-rules';
import { type Amendment, decideAmendment } from './history/message-rules';
import { newMessage } from './history/messages';
import { certify, signList } from './identity/certificates';
import { newId, newKeyPair } from './identity/signatures';
import { type Contact, decideContact, firstContact } from './identity/trust-rules';

function deviceOf(accountId: string = crypto.randomUUID(), identity = newKeyPair()) {
  const keys = newKeyPair();
  const certificate = certify(identity, { accountId, deviceId: newId(), deviceKey: keys.publicKey, since: 1 });
  const list: DeviceList = {
    accountId,
    version: 2,
    devices: [{ id: certificate.deviceId, key: keys.publicKey, label: 'PC', addedAt: 0 }],
  };
  return { certificate, keys, identity, list, leaf: { ...certificate, index: 0 }, id: accountId };
}

const [ayu, budi, citra] = [deviceOf(), deviceOf(), deviceOf()];
const revoked = deviceOf(budi.id, budi.identity);
const impostor = deviceOf(ayu.id);
const contactOf = (id: string): Contact => {
  const { identity, list } = [ayu, budi, citra].find((known) => known.id === id)!;
  return { ...firstContact(identity.publicKey), list };
};
const charter: Charter = {
  kind: 'group',
  creatorId: ayu.id,
  creatorKey: ayu.identity.publicKey,
  guestId: null,
  isRecreated: false,
  createdAt: 0,
};
const direct: Charter = { ...charter, kind: 'direct', guestId: budi.id };
const roster = {
  charter,
  leaves: [ayu.leaf, budi.leaf, citra.leaf],
  leaving: [] as string[],
  end: null,
  problem: null,
};

test.each([
  ['the creator, a member', roster, ayu, budi, true],
  ['a member, another', roster, citra, budi, false],
  ['a member, one who left', { ...roster, leaving: [budi.id] }, citra, budi, true],
  ['a member, a revoked device', roster, citra, revoked, true],
  ['the creator’s name under another key, a member', roster, impostor, budi, false],
  ['the creator of a direct conversation, the peer', { ...roster, charter: direct }, ayu, budi, false],
])('who may remove whom: %s', (_, group, committer, { leaf }, isAllowed) => {
  expect(mayRemove(group, committer.certificate, leaf, contactOf)).toBe(isAllowed);
});

test.each([revoked, impostor])('a leaf that is not listed holds the group until it is removed', ({ leaf }) => {
  const group = { ...roster, leaves: [...roster.leaves, leaf] };
  expect(decideCondition(group, contactOf).state).toBe('blocked_roster');
  expect(decideUpkeep(group, citra.certificate, contactOf)).toEqual({ remove: [leaf], missing: [] });
});

test('a direct conversation that has lost its peer takes no message', () => {
  const stateWith = (leaves: mls.Leaf[]) => decideCondition({ ...roster, charter: direct, leaves }, contactOf).state;
  expect([stateWith([ayu.leaf, budi.leaf]), stateWith([ayu.leaf])]).toEqual(['active', 'broken']);
});

test('no third account gets into a direct conversation', () => {
  expect([isSoundRoster(direct, [ayu.leaf, budi.leaf], 256), isSoundRoster(direct, roster.leaves, 256)]).toEqual([
    true,
    false,
  ]);
});

test.each([
  ['older', { ...budi.list, version: 1, devices: revoked.list.devices }],
  ['of another account', { ...revoked.list, accountId: citra.id, version: 3 }],
])('a well-signed list that is %s is rejected', (_, list) => {
  const contact = decideContact(contactOf(budi.id), {
    id: budi.id,
    list: signList(budi.identity, list),
    isAvailable: true,
  });
  expect(contact).toMatchObject({ list: budi.list, rejectedKey: budi.identity.publicKey });
});

test.each<Amendment>([
  { type: 'edit', target: '', text: 'changed' },
  { type: 'delete', target: '' },
])('only the author may $type', (amendment) => {
  const sender = { sender_account_id: ayu.id, sender_device_id: '', senderKey: ayu.identity.publicKey };
  const message = newMessage({
    conversation_id: '',
    client_msg_id: '',
    ...sender,
    outgoing: false,
    sent_at_ms: 0,
    kind: 'text',
    status: 'delivered',
  });
  const may = ({ certificate }: typeof ayu, isAccepted: boolean) =>
    decideAmendment(message, amendment, { ...certificate, isAccepted }, 1) !== null;
  expect([may(ayu, true), may(budi, true), may(impostor, false)]).toEqual([true, false, false]);
});

/** Ayu's group with the others in it; all states come from their stored form. */
async function groupOf(...guests: Array<typeof ayu>) {
  const packages = await Promise.all(guests.map(mls.makeKeyPackage));
  const add = await Promise.all(packages.map(async ({ data }) => (await mls.readKeyPackage(data))!.keyPackage));
  const { state, welcome } = (await mls.makeCommit(await mls.foundGroup(newId(), ayu, charter), add, [], {}))!;
  const joined = await Promise.all(
    guests.map(async (guest, index) => (await mls.joinGroup(welcome!, packages[index]!, guest))!.state),
  );
  return [state, ...joined].map((each) => mls.decodeState(mls.encodeState(each)));
}

test('a commit that adds a device without a true certificate is refused', async () => {
  const [ayus, budis] = await groupOf(budi);
  const forged = await mls.makeKeyPackage({
    ...impostor,
    certificate: { ...impostor.certificate, identityKey: ayu.identity.publicKey },
  });
  const [keyPackage] = decodeKeyPackage(new Uint8Array(Buffer.from(forged.data, 'base64')), 0)!;
  const careless = {
    ...ayus!,
    clientConfig: { ...ayus!.clientConfig, authService: { validateCredential: async () => true } },
  };
  const { data } = (await mls.makeCommit(careless, [keyPackage], [], {}))!;
  expect(await mls.applyCommit(budis!, data, () => true)).toBeNull();
});

test('one whose leaf goes to a newcomer in the same commit knows that it is out, and can read nothing later', async () => {
  const [ayus, budis] = await groupOf(budi);
  const { keyPackage } = (await mls.readKeyPackage((await mls.makeKeyPackage(citra)).data))!;
  const { state, data } = (await mls.makeCommit(ayus!, [keyPackage], mls.leavesOf(ayus!).slice(1), {}))!;
  expect(await mls.applyCommit(budis!, data, () => false)).toBeNull();
  expect(await mls.applyCommit(budis!, data, () => true)).toMatchObject({
    state: null,
    committer: { accountId: ayu.id },
  });
  expect(await mls.decrypt(budis!, (await mls.encrypt(state, 'later')).data)).toBeNull();
});

test('a newcomer can join a tree whose parents list different unmerged leaves', async () => {
  let [state] = await groupOf(...Array.from({ length: 7 }, () => deviceOf()));
  state = (await mls.makeCommit(
    state!,
    [],
    mls.leavesOf(state!).filter(({ index }) => index === 3 || index === 7),
    {},
  ))!.state;
  for (const newcomer of [budi, citra]) {
    const own = await mls.makeKeyPackage(newcomer);
    const made = await mls.makeCommit(state!, [(await mls.readKeyPackage(own.data))!.keyPackage], [], {});
    expect(await mls.joinGroup(made!.welcome!, own, newcomer)).not.toBeNull();
    state = made!.state;
  }
});
