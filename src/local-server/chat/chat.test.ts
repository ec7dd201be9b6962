// The chat's routes as a desktop sees them, and the relay as one sees it who does not play by the rules.
import { once } from 'node:events';
import * as v from 'valibot';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { signList } from '../../programs/chat-engine/identity/certificates';
import { newId, newKeyPair, sign } from '../../programs/chat-engine/identity/signatures';
import { createConnection } from '../../programs/chat-engine/relay/connection';
import { loginToSign } from '../../shared/chat/relay-protocol';
import * as answers from '../../shared/chat/server-answers';
import { type ChatAccount, signIn, signUpForChat } from '../../testing/chat/chat-account';
import { startTestServer, type TestServer } from '../../testing/fixtures/test-server';
import { DAY_MS, MINUTE_MS, SECOND_MS } from '../frame/clock';

let rig: TestServer;
beforeEach(async () => {
  rig = await startTestServer();
});
afterEach(async () => {
  await rig.stop();
  expect(rig.faults).toEqual([]);
});

type Caller = Pick<ChatAccount, 'api'>;
const read = async <Schema extends v.GenericSchema>(schema: Schema, answer: ReturnType<Caller['api']>) =>
  v.parse(schema, (await answer).json);
const refusalOf = async (answer: ReturnType<Caller['api']>) =>
  answer.then(({ status, json }) => `${status} ${json?.error?.code}`);
const tokenOf = async ({ api }: Caller, wish = {}) =>
  (await read(answers.HvChatTokenSchema, api('POST', 'chat-token', wish))).token;

test('the beta lets people in while it is open, lines them up while it is not, and can shut one out', async () => {
  const [ayu, budi] = [signIn(rig, 'Ayu'), signIn(rig, 'Budi')];
  const join = ({ api }: Caller) => read(answers.HvChatBetaSchema, api('POST', 'chat/beta/join'));
  expect(await refusalOf(ayu.api('POST', 'chat-token'))).toBe('403 chat_beta_required');
  rig.server.configuration.change('chat_beta', { quota_open: false });
  expect([await join(ayu), await join(budi)]).toMatchObject([
    { access: false, position: 1 },
    { waitlisted: true, position: 2 },
  ]);
  rig.server.configuration.change('chat_beta', { quota_open: true });
  expect((await budi.api('GET', 'chat/beta')).json).toMatchObject({ access: true, source: 'quota', accounts_max: 5 });
  rig.server.chat.beta.revoke(budi.accountId);
  expect(await refusalOf(budi.api('POST', 'chat/beta/join'))).toBe('409 chat_beta_revoked');
  rig.server.accounts.change(ayu.accountId, { status: 'suspended' });
  expect(await refusalOf(ayu.api('GET', 'chat/profile'))).toBe('403 account_suspended');
});

test('a profile gets its id with the first token, claims one username, and is found only if it wants to be', async () => {
  const [ayu, budi] = [signIn(rig, 'Ayu'), await signUpForChat(rig, 'Budi')];
  await ayu.api('POST', 'chat/beta/join');
  const profile = () => read(answers.HvChatProfileSchema, ayu.api('GET', 'chat/profile'));
  expect(await profile()).toMatchObject({ account_id: null, display_name: null, suggested_display_name: 'Ayu' });
  expect(await refusalOf(ayu.api('POST', 'chat-token', { enroll: true }))).toBe('409 chat_display_name_required');
  const claims = JSON.parse(atob((await tokenOf(ayu)).split('.')[1]!));
  expect(claims).toMatchObject({ sub: (await profile()).account_id, aud: 'chatd' });

  const rename = (display_name: string) => ayu.api('PATCH', 'chat/profile', { display_name });
  expect((await rename('ＨＶ Chat team')).json.error.details.fields).toMatchObject([{ code: 'reserved_name' }]);
  expect((await rename('\u200B')).status).toBe(422);
  expect((await rename(' Ayu\u202E  L ')).json.display_name).toBe('Ayu L');
  const claim = ({ api }: Caller, username: string) => api('PUT', 'chat/username', { username });
  expect((await claim(ayu, '@Ayu_L')).json.username).toBe('ayu_l');
  expect(await refusalOf(claim(ayu, 'other'))).toBe('403 username_rename_web_only');
  expect(await refusalOf(claim(budi, 'AYU_L'))).toBe('409 username_unavailable');
  expect(await refusalOf(claim(budi, '1up'))).toBe('422 username_invalid');

  const lookUp = () => budi.api('GET', 'chat/users/lookup?u=%40Ayu_l');
  expect(await read(answers.HvChatLookupSchema, lookUp())).toEqual({
    account_id: claims.sub,
    username: 'ayu_l',
    display_name: 'Ayu L',
  });
  await ayu.api('PATCH', 'chat/profile', { discoverable: false });
  expect((await lookUp()).status).toBe(404);
  const resolved = await budi.api('POST', 'chat/users/resolve', { chat_ids: [claims.sub, crypto.randomUUID()] });
  expect(v.parse(v.array(answers.HvChatResolvedUserSchema), resolved.json.items)).toMatchObject([
    { account_id: claims.sub },
  ]);
});

test('a username that was given up stays its owner’s for 30 days, who can go back to it', async () => {
  const [ayu, budi] = [await signUpForChat(rig, 'Ayu'), await signUpForChat(rig, 'Budi')];
  const { profiles } = rig.server.chat;
  profiles.setUsername(ayu.accountId, 'ayu', { mayRename: false });
  profiles.setUsername(ayu.accountId, 'ayu_l', { mayRename: true });
  const rename = (username: string) => profiles.setUsername(ayu.accountId, username, { mayRename: true });
  expect(() => rename('ayu_x')).toThrow('changed lately');
  rename('ayu');
  rename('ayu_l');
  const claim = () => profiles.setUsername(budi.accountId, 'ayu', { mayRename: false });
  rig.server.clock.shift(30 * DAY_MS - SECOND_MS);
  expect(claim).toThrow('not available');
  rig.server.clock.shift(SECOND_MS);
  claim();
  expect(profiles.withUsername('ayu')?.accountId).toBe(budi.accountId);
});

async function connectAs(account: ChatAccount) {
  const socket = new WebSocket(rig.server.chat.url);
  await once(socket, 'open');
  const { ask } = createConnection(socket, { onWake() {}, onEnd() {}, onClose() {} });
  const { challenge } = await ask('hello', { token: await tokenOf(account) });
  const [identity, keys, deviceId] = [newKeyPair(), newKeyPair(), newId()];
  const devices = [{ id: deviceId, key: keys.publicKey, label: 'PC', addedAt: 0 }];
  return {
    ask,
    deviceId,
    listOf: (version: number, signer = identity) => signList(signer, { accountId: account.id, version, devices }),
    logIn: (signer = keys) => ask('login', { deviceId, signature: sign(signer, loginToSign(challenge)) }),
  };
}

async function enrolled(name: string) {
  const account = await signUpForChat(rig, name);
  const client = await connectAs(account);
  await client.ask('register', {
    token: await tokenOf(account, { enroll: true }),
    isReset: false,
    list: client.listOf(1),
  });
  await client.logIn();
  return { ...client, account };
}

const refused = (asked: Promise<unknown>, detail: string) => expect(asked).rejects.toMatchObject({ data: { detail } });

test('a reset waits a day, can be cancelled until its token is out, and that token works once', async () => {
  const ayu = await signUpForChat(rig, 'Ayu');
  const { resets } = rig.server.chat;
  const status = async () => (await read(answers.HvChatResetStatusSchema, ayu.api('GET', 'chat/reset'))).status;
  resets.request(ayu.accountId);
  await ayu.api('DELETE', 'chat/reset');
  expect(await status()).toBe('none');

  resets.request(ayu.accountId);
  rig.server.clock.shift(-DAY_MS); // the desktop's sign-in would not outlast a day ahead
  expect((await ayu.api('POST', 'chat-token', { reset_code: 'x' })).json.error).toMatchObject({
    code: 'chat_reset_not_ready',
    details: { status: 'pending' },
  });
  await ayu.api('DELETE', 'chat/reset');
  resets.request(ayu.accountId);
  rig.server.clock.shift(DAY_MS - MINUTE_MS);
  expect(() => resets.makeCode(ayu.accountId)).toThrow('not ready');
  rig.server.clock.shift(MINUTE_MS);
  const code = resets.makeCode(ayu.accountId);
  expect(await status()).toBe('code_issued');
  expect(await refusalOf(ayu.api('POST', 'chat-token', { reset_code: 'wrong' }))).toBe('422 invalid_code');
  const token = await tokenOf(ayu, { reset_code: code.toLowerCase() });
  expect(await refusalOf(ayu.api('DELETE', 'chat/reset'))).toBe('409 chat_reset_already_issued');

  const [first, second] = [await connectAs(ayu), await connectAs(ayu)];
  await first.ask('register', { token, isReset: true, list: first.listOf(1) });
  await refused(second.ask('register', { token, isReset: true, list: second.listOf(1) }), 'token_reused');
});

test('the relay checks tokens, their scope and account, and the signatures of devices and lists', async () => {
  const [ayu, budi] = [await signUpForChat(rig, 'Ayu'), await signUpForChat(rig, 'Budi')];
  const { ask, listOf, logIn } = await connectAs(ayu);
  const token = await tokenOf(ayu, { enroll: true });
  const register = (other: object) => ask('register', { token, isReset: false, list: listOf(1), ...other });
  await refused(register({ token: `${token.slice(0, -8)}AAAAAAAA` }), 'token_invalid');
  await refused(register({ token: await tokenOf(ayu) }), 'token_scope');
  await refused(register({ isReset: true }), 'token_scope');
  await refused(register({ token: await tokenOf(budi, { enroll: true }) }), 'token_account');
  await refused(register({ list: { ...listOf(1), identityKey: newKeyPair().publicKey } }), 'list_invalid');
  await register({});
  await refused(logIn(newKeyPair()), 'signature_invalid');
  await refused(ask('fetch', { keptId: 0 }), 'login_required');
  await logIn();
  await refused(ask('publishList', { list: listOf(2, newKeyPair()) }), 'list_invalid');
  await refused(ask('publishList', { list: listOf(1) }), 'stale');
  rig.server.clock.shift(16 * MINUTE_MS);
  await refused(register({}), 'token_invalid');
});

test('the relay hands a key package out once, takes one commit an epoch, and keeps an entry until it is kept', async () => {
  const [ayu, budi, citra] = await Promise.all([enrolled('Ayu'), enrolled('Budi'), enrolled('Citra')]);
  const conversationId = newId();
  await budi.ask('addKeyPackages', { packages: ['one'], lastResort: 'last' });
  const claim = async () =>
    (await ayu.ask('claimKeyPackages', { conversationId, deviceIds: [budi.deviceId] })).packages[0]?.data;
  expect([await claim(), await claim(), await claim()]).toEqual(['one', 'last', 'last']);

  const both = [ayu.deviceId, budi.deviceId];
  const commit = (epoch: number, members = both) => ({
    conversationId,
    epoch,
    seenSeq: 0,
    postId: newId(),
    data: 'commit',
    welcome: 'welcome',
    members,
  });
  await ayu.ask('commit', { ...commit(0), opening: { peerId: null, replaces: null } });
  await budi.ask('commit', commit(1));
  await refused(ayu.ask('commit', commit(1)), 'stale');
  await refused(budi.ask('commit', commit(2, [budi.deviceId])), 'remove_not_admin');
  await citra.ask('block', { accountId: ayu.account.id, isBlocked: true });
  await expect(ayu.ask('commit', commit(2, [...both, citra.deviceId]))).rejects.toThrow('no_key_packages');
  const post = {
    conversationId,
    epoch: 2,
    seenSeq: 0,
    messages: [{ postId: newId(), data: 'text' }],
    mustBeSeen: false,
  };
  await refused(citra.ask('post', post), 'stale');
  expect(await ayu.ask('post', post)).toEqual(await ayu.ask('post', post));

  const waiting = async (keptId: number) => (await budi.ask('fetch', { keptId })).entries;
  const [welcome] = await waiting(0);
  expect((await waiting(0)).map(({ kind, seq }) => `${seq} ${kind}`)).toEqual(['1 welcome', '2 commit', '3 message']);
  await waiting(welcome!.id);
  expect(await waiting(0)).toHaveLength(2);
});
