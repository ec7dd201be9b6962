/*
 * Runs the chat logins against a test server in a world whose network, keyring and clock the tests
 * control. Each test starts its own world, acts on accounts as a user or the server would, and
 * compares two sides: what the application lists and what logins the server still holds. The
 * second matters most, since a login that the application has given up must not live on. Restarts,
 * with or without a crash, show what survives on the disk.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import { startTestChatLogins, type TestChatLogins } from '../../../testing/fixtures/test-chat-logins';
import { nullLogger } from '../../base/logging/logger';
import { type AccountDataDeps, createAccountData } from '../accounts/account-data';

// Raised to a minute for tests that start a server and several logins.
vi.setConfig({ testTimeout: 60_000 });

const sealedFiles = ({ facts }: TestChatLogins) => {
  const folder = join(facts.folder, 'account/chat');
  // Sorted, because the order of a folder listing is not fixed. Without the folder the list is
  // empty.
  return existsSync(folder) ? readdirSync(folder).sort() : [];
};
const loginsOf = ({ logins }: TestChatLogins) => logins.list().map(({ login }) => login);

/** Whether a chat gets a token of that account with which the server lets it in. */
async function canChat({ rig, logins }: TestChatLogins, slot: string) {
  // Null when there is no port or no token; otherwise the status with which the server answers,
  // 200 for being let in.
  const token = await logins.port(slot)?.accessToken();
  const headers = { Authorization: `Bearer ${token}` };
  return token ? (await fetch(`${rig.origin}/v1/desktop/chat-token`, { method: 'POST', headers })).status : null;
}

test('an account that is allowed in the browser can chat, also after a restart, and nothing else', async () => {
  const world = await startTestChatLogins();
  const slot = await world.add('budi');
  // The array has one element, so a second opened page would fail the test as well.
  expect(world.opened).toEqual([expect.stringMatching(/\/device\?code=/)]);
  expect(world.logins.list()).toMatchObject([{ slot, login: 'active', emailHint: 'b***@example.org' }]);
  // The spaces around the label are there to show that it is trimmed: after the restart it reads
  // "Work".
  await world.logins.setPrefs(slot, { label: ' Work ', notify: false });
  const primarySlot = world.logins.primarySlot(world.rig.account().id);

  await world.restart();
  expect(world.logins.prefs(slot)).toEqual({ customLabel: 'Work', notify: false });
  // The primary account's slot has to outlive the restart too, not only that of the added account.
  expect(world.logins.primarySlot(world.rig.account().id)).toBe(primarySlot);
  expect(await canChat(world, slot)).toBe(200);
  const headers = { Authorization: `Bearer ${await world.logins.port(slot)!.accessToken()}` };
  // The same kind of token that opens the chat is refused by another endpoint: it is good for chat
  // alone.
  expect((await fetch(`${world.rig.origin}/v1/desktop/me`, { headers })).status).toBe(403);

  const secrets = [slot, primarySlot, world.logins.list()[0]!.accountId, 'hvat_', 'hvrt_', 'budi'];
  // The filter keeps the words that were found in the log, so a failing test names what leaked.
  expect(secrets.filter((secret) => world.logged.join().includes(secret))).toEqual([]);
});

describe('an account that cannot be added', () => {
  type Fail = (world: TestChatLogins) => Promise<unknown>;
  // Makes a step that lets the server answer a path with this status and an error body holding the
  // code.
  const answer =
    (path: RegExp | string, status: number, code = ''): Fail =>
    async ({ rig }) =>
      rig.server.mischief.answer(path, (_, response) =>
        response.writeHead(status).end(JSON.stringify({ error: { code } })),
      );
  const START = '/v1/desktop/chat-accounts/device-auth';
  const start = async (world: TestChatLogins) => world.logins.addStart(null);
  // Begins the flow, lets `before` change something, and only then allows the code as the chosen
  // account. The failure thus comes after the start has succeeded.
  const allowFor =
    (accountOf: (world: TestChatLogins) => string, before: Fail = async () => {}): Fail =>
    async (world) => {
      await start(world);
      await before(world);
      await world.allow(accountOf(world));
    };
  const someone = (world: TestChatLogins) => world.newAccount('someone');

  // Each row has the code that must be shown and the steps that lead to it. They must go far
  // enough to leave a failed state, since an early refusal by start() sets none.
  const failures: Array<[string, Fail]> = [
    [
      'offline',
      async (world) => {
        world.world.isOnline = false;
        await start(world);
      },
    ],
    [
      'server',
      async (world) => {
        // A 500 matches none of the special cases in startFailure() and falls through to "server".
        await answer(START, 500)(world);
        await start(world);
      },
    ],
    [
      'server_outdated',
      async (world) => {
        await answer(START, 404)(world);
        await start(world);
      },
    ],
    [
      'rate_limited',
      async (world) => {
        await answer(START, 429)(world);
        await start(world);
      },
    ],
    [
      'no_primary',
      async (world) => {
        world.rig.server.chat.beta.revoke(world.rig.account().id);
        await start(world);
      },
    ],
    [
      'limit',
      async (world) => {
        // The primary account counts towards the maximum, so 1 leaves no room for another.
        world.rig.server.configuration.change('chat_beta', { accounts_max: 1 });
        await start(world);
      },
    ],
    [
      'expired',
      async (world) => {
        await start(world);
        // For 601 seconds, just over ten minutes, nobody allows or denies the code.
        await world.pass(601_000);
      },
    ],
    [
      'access_denied',
      async (world) => {
        const started = await start(world);
        if (started.ok) world.rig.server.deviceCodes.deny(started.value.userCode);
        // Six seconds pass so that a poll can learn of the refusal.
        await world.pass(6_000);
      },
    ],
    ['no_access', allowFor((world) => world.newAccount('outsider', { isShutOut: true }))],
    ['is_primary', allowFor((world) => world.rig.account().id)],
    [
      'other_login',
      async (world) => {
        const [installId, accountId] = [world.own.account.installId(), someone(world)];
        // The account gets an ordinary login with the same installation id, so to the server it is
        // already on this device.
        world.rig.server.logins.begin(accountId, { installId, name: '', platform: 'linux', appVersion: '1.0.0' });
        await start(world);
        await world.allow(accountId);
      },
    ],
    [
      'no_keyring',
      allowFor(someone, async ({ world }) => {
        // Taken away after the start, whose own check would have refused at once. Here keep()
        // meets the closed store with tokens already issued.
        world.hasKeyring = false;
      }),
    ],
    [
      'relogin_mismatch',
      async (world) => {
        const slot = await world.add('budi');
        // The slot's login must have ended first, because start() refuses to renew one that is
        // still good.
        for (const { id } of world.held()) world.rig.server.logins.end(id);
        await world.wake();
        expect(loginsOf(world)).toEqual(['ended']);
        // Allowed as a different account, which is not known here, so decide() answers with the
        // mismatch.
        await world.add('other', slot);
      },
    ],
  ];
  test.each(failures)('tells "%s", and no login of it is left', async (code, fail) => {
    const world = await startTestChatLogins();
    await fail(world);
    expect(world.logins.adding()).toMatchObject({ state: 'failed', error: code });
    // Without network or keyring a login may still wait to be ended. Both come back before the
    // server is asked what is left.
    Object.assign(world.world, { isOnline: true, hasKeyring: true });
    await world.wake();
    expect(world.held()).toEqual([]);
    // A failure stays on view until it is dismissed.
    world.logins.addCancel();
    expect(world.logins.adding()).toBeNull();
  });

  test('opens no page outside the dashboard', async () => {
    const world = await startTestChatLogins();
    // The rest of the answer is well formed, so the foreign address alone is the reason for the
    // refusal.
    const uri = 'https://elsewhere.example/device';
    const code = { device_code: 'a'.repeat(43), user_code: 'BCDF-BCDF', expires_in: 600, interval: 5 };
    const body = { ...code, verification_uri: uri, verification_uri_complete: `${uri}?code=BCDF-BCDF` };
    world.rig.server.mischief.answer(START, (_, response) => response.end(JSON.stringify(body)));
    expect(await start(world)).toMatchObject({ ok: false, detail: 'server' });
    expect(world.opened).toEqual([]);
  });

  test('is ended when its tokens come after the user has cancelled', async () => {
    const world = await startTestChatLogins();
    const started = await start(world);
    world.facts.fetch = async (...request) => {
      const response = await world.fetch(...request);
      // Cancels after the server has issued the tokens but before the client sees the response,
      // the moment at which a login is most easily lost.
      if (request[0].endsWith('/device-auth/token')) world.logins.addCancel();
      return response;
    };
    if (started.ok) world.rig.server.deviceCodes.approve(started.value.userCode, someone(world));
    await world.pass(6_000);
    // No account, no login at the server and no view: the late tokens were ended, not kept.
    expect([world.logins.list(), world.held(), world.logins.adding()]).toEqual([[], [], null]);
  });
});

test('a login that was ended on the web reads so, keeps its slot, and comes back to it', async () => {
  const world = await startTestChatLogins();
  const slot = await world.add('budi');
  const { accountId } = world.logins.list()[0]!;
  const port = world.logins.port(slot)!;
  // Collects what a listener sees at each change, to check at the end that there was one change
  // for the end and one for the return.
  const seen: Array<string | null> = [];
  port.onChange(() => seen.push(port.state().signedInId));
  world.rig.server.logins.end(world.held()[0]!.id);
  // Stands in for news from the hub that makes the application look at its logins again.
  world.own.hub.events.accountChanged.emit();
  await world.pass(5_000);
  expect([loginsOf(world), await canChat(world, slot)]).toEqual([['ended'], null]);

  // Signing in as the same account gives the same slot back, so what is filed under the slot still
  // belongs to it.
  expect(await world.add('', slot, accountId)).toBe(slot);
  expect([loginsOf(world), await canChat(world, slot), seen]).toEqual([['active'], 200, [null, accountId]]);
});

test('a lower maximum pauses the newest accounts, and ends none', async () => {
  const world = await startTestChatLogins();
  for (const name of ['a', 'b', 'c']) await world.add(name);
  world.logins.noteAccountsMax(2);
  // A maximum of 2 includes the primary account, so of three added ones the oldest stays active
  // and two pause. The server still holds three logins: pausing ends none.
  expect([loginsOf(world), world.held().length]).toEqual([['active', 'paused', 'paused'], 3]);
  expect(await world.logins.addStart(null)).toMatchObject({ detail: 'limit' });
  // Without access for the primary account even the oldest one pauses.
  world.logins.notePrimaryBeta({ access: false, accountsMax: null });
  expect(loginsOf(world)).toEqual(['paused', 'paused', 'paused']);
});

describe('accounts that go', () => {
  test('while the computer is offline are gone at once, and ended at the server later', async () => {
    const world = await startTestChatLogins();
    const slot = await world.add('budi');
    world.world.isOnline = false;
    expect(await world.logins.remove(slot)).toEqual({ ok: true, value: null });
    // Gone from the list at once, while the server, out of reach, still holds the login.
    expect([world.logins.list(), world.held().length]).toEqual([[], 1]);
    // The restart shows that the pending end is kept on the disk and not just in memory.
    await world.restart();
    world.world.isOnline = true;
    await world.wake();
    // Nothing but the index remains: the record of the account is gone too.
    expect([world.held(), sealedFiles(world)]).toEqual([[], ['index.bin']]);
  });

  test('do not wait for a server that takes its time: their chats are deleted next', async () => {
    const { add, logins, rig } = await startTestChatLogins();
    const slot = await add('budi');
    // The handler does not answer the logout, so remove() has to come back without it.
    rig.server.mischief.answer('/v1/desktop/logout', () => {}, 1);
    expect(await logins.remove(slot)).toEqual({ ok: true, value: null });
  });

  test('follow the primary account when it signs out', async () => {
    const world = await startTestChatLogins();
    await world.add('a');
    await world.add('b');
    // Local data is kept, yet the added accounts go, as they depend on the primary login.
    await world.own.account.logout({ clearLocalData: false });
    await world.pass(2_000);
    expect([world.logins.list(), world.held(), sealedFiles(world)]).toEqual([[], [], ['index.bin']]);
  });

  test('in a wipe while the keyring is away are ended once it is back', async () => {
    const world = await startTestChatLogins();
    await world.add('a');
    world.world.hasKeyring = false;
    // Started without a keyring, so the application cannot open the sealed records during the
    // sign-out and wipe that follow.
    await world.restart();
    await world.own.account.logout({ clearLocalData: false });
    // Only the parts that the wipe uses here, hence the casts.
    const deps: Partial<AccountDataDeps> = {
      userData: world.facts.folder,
      slots: { whileWiping: (work) => work() } as AccountDataDeps['slots'],
      logins: world.logins,
      log: nullLogger,
    };
    await createAccountData(deps as AccountDataDeps).clearLocalData();
    // The wipe is over, but the login could not be ended yet; it must not be forgotten.
    expect(world.held()).toHaveLength(1);

    world.world.hasKeyring = true;
    // A new sign-in must not bring the old account back: its login is ended and the list stays
    // empty.
    await world.own.signIn();
    await world.wake();
    expect([world.logins.list(), world.held(), sealedFiles(world)]).toEqual([[], [], ['index.bin']]);
  });
});

describe('what lies on the disk', () => {
  test('is rebuilt when the index is damaged; a damaged record ends only its own login', async () => {
    const world = await startTestChatLogins();
    const [first, second] = [await world.add('a'), await world.add('b')];
    const folder = join(world.facts.folder, 'account/chat');
    writeFileSync(join(folder, 'index.bin'), 'nonsense');
    // With the index gone as well, nothing is left from which the first account could be rebuilt.
    writeFileSync(join(folder, `${first}.bin`), 'nonsense');
    await world.restart({ isCrash: true });
    expect(world.logins.list()).toMatchObject([{ slot: second, login: 'active' }]);
    writeFileSync(join(folder, `${second}.bin`), 'nonsense');
    await world.restart({ isCrash: true });
    // This time the index is whole, so the account keeps its slot and reads as ended instead of
    // vanishing.
    expect(world.logins.list()).toMatchObject([{ slot: second, login: 'ended' }]);
  });

  test('is not touched while the keyring is away, and is found again afterwards', async () => {
    const world = await startTestChatLogins();
    const slot = await world.add('a');
    // Compared after the restart, to show that files which cannot be opened are neither deleted
    // nor added to.
    const before = sealedFiles(world);
    world.world.hasKeyring = false;
    await world.restart({ isCrash: true });
    const primarySlot = world.logins.primarySlot(world.rig.account().id);
    expect([world.logins.list(), sealedFiles(world)]).toEqual([[], before]);
    world.world.hasKeyring = true;
    // After 31 seconds the application has found the keyring again by itself, without a restart.
    await world.pass(31_000);
    expect(world.logins.list()).toMatchObject([{ slot, login: 'active' }]);
    // The slot handed out while the keyring was away stays valid, so what was filed under it
    // meanwhile is not lost.
    expect(world.logins.primarySlot(world.rig.account().id)).toBe(primarySlot);
  });
});
