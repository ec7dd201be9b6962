// Real engines, and a relay that lies to one of them.
import { expect, test } from 'vitest';
import type { AccountRecord, Entry } from '../../shared/chat/relay-protocol';
import type { ChatDevice } from '../../testing/chat/chat-device';
import { newMessageId } from '../../testing/chat/chat-device';
import { chatPerTest, soon } from '../../testing/chat/chat-per-test';
import type { TestChat } from '../../testing/chat/test-chat';
import { makeKeyPackage } from './groups/mls';
import { certify, signList } from './identity/certificates';
import { fingerprintOf, newId, newKeyPair } from './identity/signatures';

let chat: TestChat;
chatPerTest((fresh) => (chat = fresh));

const twoPeople = () => Promise.all([chat.enrol('Ayu'), chat.enrol('Budi')]);
/**
 * Waits until the outbox is empty, so that the relay has what was sent.
 */
const allSent = (device: ChatDevice) => soon(() => device.call('status.read', {})).toMatchObject({ outbox: 0 });
/**
 * The three messages hold 2, 3 and 4, after the welcome. Renumbering [b, c] gives 2 and 3, so the
 * numbers no longer show that one is gone.
 */
const renumbered = (entries: Entry[]) => entries.map((entry, index) => ({ ...entry, seq: index + 2 }));

/**
 * Flips the lowest bit of the last byte in a copy: the length stays, the content no longer
 * matches.
 */
function damaged(entry: Entry) {
  const bytes = Buffer.from(entry.data!, 'base64');
  bytes[bytes.length - 1]! ^= 1;
  return { ...entry, data: bytes.toString('base64') };
}

type Three = [Entry, Entry, Entry];
/**
 * Each case has its name, the lie, the texts that Budi should still see, and his warnings in their
 * order.
 */
const cases: Array<[string, (messages: Three) => Entry[], string[], string[]]> = [
  ['dropped', ([a, , c]) => [a, c], ['1', '3'], ['messages_missing']],
  [
    'the first dropped, the hole closed',
    ([, b, c]) => renumbered([b, c]),
    ['2', '3'],
    ['sender_gap', 'messages_missing'],
  ],
  ['reordered', ([a, b, c]) => renumbered([a, c, b]), ['1', '3', '2'], ['sender_gap', 'order_violation']],
  ['changed', ([a, b, c]) => [a, b, damaged(c)], ['1', '2'], ['undecryptable']],
  ['repeated', ([a, b, c]) => [a, a, b, c, { ...b, seq: 5 }], ['1', '2', '3'], []],
  ['put in another mouth', ([a, b, c]) => [a, b, { ...c, accountId: crypto.randomUUID() }], ['1', '2', '3'], []],
];

// Each lie gets a group of its own, and all are told in one fetch. Budi is away while Ayu sends,
// so that he meets the messages only in their false form.
test('messages that are dropped, reordered, changed or repeated give their warnings', async () => {
  const [ayu, budi] = await twoPeople();
  await budi.stop();
  const lies = new Map<string, (messages: Three) => Entry[]>();
  for (const [name, lie] of cases) {
    const id = await ayu.create('group', [budi], name);
    for (const text of ['1', '2', '3']) await ayu.send(id, text);
    lies.set(id, lie);
  }
  // Without this wait the fetch might hold fewer than three messages for a group, and the lies
  // count on all three.
  await allSent(ayu);
  const lieAbout = (entries: Entry[]) =>
    [...lies].flatMap(([id, lie]) => {
      // The welcome stays as it is, because Budi needs it to join the group at all.
      const [welcome, ...messages] = entries.filter(({ conversationId }) => conversationId === id);
      // The loop runs over a copy of the map, so deleting here skips no group.
      lies.delete(id); // from then on it is honest
      return [welcome!, ...lie(messages as Three)];
    });
  // Copied now, because the map is empty by the time the results are checked. The order is that of
  // `cases`, which the index below relies on.
  const ids = [...lies.keys()];
  chat.lieTo(budi, {
    fetch: (result) => (lies.size > 0 ? { ...result, entries: lieAbout(result.entries) } : result),
  });
  await budi.start();
  await budi.catchUp();

  for (const [index, id] of ids.entries()) {
    const [name, , texts, warnings] = cases[index]!;
    expect([await budi.texts(id), await budi.warningsOf(id)], name).toEqual([texts, warnings]);
    // For the message put in another mouth this is the real check: the sender shown is still Ayu,
    // not the account that the relay wrote on the entry.
    expect(new Set((await budi.messages(id)).map(({ sender_account_id }) => sender_account_id)), name).toEqual(
      new Set([ayu.id]),
    );
  }
  // One event for each warning: 1 + 2 + 2 + 1 + 0 + 0 = 6.
  expect(budi.events('event.integrity')).toHaveLength(cases.flatMap(([, , , warnings]) => warnings).length);
});

// Budi alone is lied to, first about a leave and the members, then about a commit. The first gives
// warnings; the second breaks his group, which he then recreates.
test('a leave without proof and another member list are told; a changed commit breaks the group', async () => {
  const [[ayu, budi], citra] = await Promise.all([twoPeople(), chat.enrol('Citra')]);
  const id = await ayu.create('group', [budi, citra]);
  // He joins by honest entries, so the warnings below come from the lies alone.
  await budi.catchUp();
  const change = (lie: (entry: Entry) => Entry) =>
    chat.lieTo(budi, { fetch: (result) => ({ ...result, entries: result.entries.map(lie) }) });
  // The leave loses its data but keeps its member list. Other entries that carry a list get one id
  // too many, so the two warnings have separate causes.
  change((entry) =>
    entry.kind === 'leave'
      ? { ...entry, data: null }
      : { ...entry, members: entry.members && [...entry.members, newId()] },
  );
  await citra.call('conversations.leave', { conversation_id: id });
  await soon(() => budi.warningsOf(id)).toEqual(['unverified_leave', 'roster_mismatch']);

  change((entry) => (entry.kind === 'commit' ? damaged(entry) : entry));
  // Adding Citra again makes the commit that is damaged on its way to Budi.
  await ayu.call('conversations.addMembers', { conversation_id: id, accounts: [citra.id] });
  await soon(() => budi.conversation(id)).toMatchObject({ state: 'broken', problem: 'commit_invalid' });
  // The lies must end before the new group is made, or its commits would reach him damaged too.
  chat.lieTo(budi, {});
  const { conversation_id: anew } = await budi.call('conversations.recreate', {
    conversation_id: id,
    exclude_accounts: [],
  });
  await budi.send(anew, 'again');
  await soon(() => ayu.texts(anew)).toEqual(['again']);
  expect(await budi.stateOf(id)).toBe('left');
});

// The relay shows Ayu false lists for Budi, then hands out false key packages in his name. Her
// view of him must hold against each, and recover when the relay is honest again.
test('a swapped identity key holds the conversation, a forged list is rejected, a smuggled device refused', async () => {
  const [ayu, budi] = await twoPeople();
  const id = await ayu.create('direct', [budi]);
  const [identity, keys, deviceId] = [newKeyPair(), newKeyPair(), newId()];
  // This list is sound by itself: it names Budi's account and its signature fits its key. Only the
  // identity key differs from the one Ayu knows.
  const list = signList(identity, {
    accountId: budi.id,
    version: 9,
    devices: [{ id: deviceId, key: keys.publicKey, label: 'Spy', addedAt: 0 }],
  });

  // The lie sits in the answer to `watchAccounts`, which the directory asks for once per account
  // and login. The restart makes it ask again.
  async function showAyu(lie: (record: AccountRecord) => AccountRecord) {
    await ayu.stop();
    chat.lieTo(ayu, {
      watchAccounts: ({ accounts }) => ({
        accounts: accounts.map((record) => (record.id === budi.id ? lie(record) : record)),
      }),
    });
    await ayu.start();
    await ayu.catchUp();
  }

  // Budi's own key and signature over a foreign body: the signature does not fit, so the list is
  // rejected and the conversation goes on.
  await showAyu((record) => ({ ...record, list: { ...record.list!, body: list.body } }));
  expect(await ayu.stateOf(id)).toBe('active');
  await soon(() => ayu.events('event.identityChanged').map(({ rejected }) => rejected)).toEqual([true, true]);

  // Now the whole list is replaced. It reads well but under another key, so it is held as offered,
  // and both sending and creating are blocked.
  await showAyu((record) => ({ ...record, list }));
  expect(
    await ayu.attempt('messages.send', { conversation_id: id, text: 'x', client_msg_id: newMessageId() }),
  ).toMatchObject({ error: 'conversation_blocked' });
  expect(await ayu.attempt('conversations.create', { kind: 'group', accounts: [budi.id], title: 'x' })).toMatchObject({
    error: 'conversation_blocked',
  });

  // With the known key back, `decideContact` clears the offered one, and nobody has to accept
  // anything.
  await showAyu((record) => record);
  expect(await ayu.stateOf(id)).toBe('active');

  // The certificate claims Budi's real device id, so only its keys can give it away.
  const budisDeviceId = (await budi.call('devices.read', {})).devices[0]!.device_id;
  const certificate = certify(identity, {
    accountId: budi.id,
    deviceId: budisDeviceId,
    deviceKey: keys.publicKey,
    since: 1,
  });
  const { aik_fp } = await ayu.call('safety.read', { account_id: budi.id });
  // The real identity key is picked out of the recorded traffic by its fingerprint, which must
  // equal the one `safety.read` reports.
  const realKey = [...chat.traffic.join('').matchAll(/"identityKey":"(\w+)"/g)]
    .map(([, key]) => key!)
    .find((key) => fingerprintOf(key) === aik_fp)!;
  // The first certificate is validly signed, but by a key that is not Budi's. The second names his
  // real key, which did not make the signature.
  for (const claimed of [certificate, { ...certificate, identityKey: realKey }]) {
    const { data } = await makeKeyPackage({ certificate: claimed, keys, identity: null });
    chat.lieTo(ayu, { claimKeyPackages: () => ({ packages: [{ deviceId: budisDeviceId, data }] }) });
    expect(await ayu.attempt('conversations.create', { kind: 'group', accounts: [budi.id] })).toMatchObject({
      error: 'no_key_packages',
    });
  }
});

// Each request here reaches the relay and only its answer is lost, so a second attempt must not
// double what was already done.
test('a message or a commit whose answer is lost counts once; a group that the relay lost is broken', async () => {
  const [[ayu, budi], citra] = await Promise.all([twoPeople(), chat.enrol('Citra')]);
  const group = { kind: 'group' as const, accounts: [budi.id] };
  chat.lieTo(ayu, { commit: () => 'lose' });
  expect(await ayu.attempt('conversations.create', group)).toMatchObject({ error: 'not_connected' });
  chat.lieTo(ayu, {});
  const { conversation_id: id } = await ayu.call('conversations.create', group);
  // The failed attempt and the successful one leave a single conversation.
  expect((await ayu.call('conversations.read', {})).conversations).toHaveLength(1);

  chat.lieTo(ayu, { post: () => 'lose', commit: () => 'lose' });
  const once = await ayu.send(id, 'once');
  await soon(() => ayu.message(id, once)).toMatchObject({ status: 'delivered' });
  // Ayu gets an error although the commit was taken: Citra reads the next message below.
  expect(await ayu.attempt('conversations.addMembers', { conversation_id: id, accounts: [citra.id] })).toMatchObject({
    error: 'not_connected',
  });
  chat.lieTo(ayu, {});
  await ayu.send(id, 'then');
  // Citra joined after "once", so she sees only "then".
  await soon(() => citra.texts(id)).toEqual(['then']);
  // A message sent twice would show here as a second "once".
  await soon(() => budi.texts(id)).toEqual(['once', 'then']);
  expect(await budi.warningsOf(id)).toEqual([]);

  // Budi is away when the group vanishes and finds out on his return, Ayu by trying to change the
  // title.
  await budi.stop();
  chat.rig.server.chat.relay.removeGroup(id);
  await ayu.attempt('conversations.setTitle', { conversation_id: id, title: 'Anybody?' });
  await budi.start();
  for (const device of [ayu, budi])
    await soon(() => device.conversation(id)).toMatchObject({ state: 'broken', problem: 'group_state_missing' });
});
