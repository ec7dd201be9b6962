/*
 * Drives pairing from the typed code to the live link, with a client that talks to a local test
 * hub. Tests make the hub misbehave for a single request, take the keyring away or damage the
 * credentials file, and then look at the answer, the status and the disk. Most of them go on to a
 * second try or a restart, because what matters is the state that a failure leaves behind. Each
 * test gets a client of its own from `setup`, which is stopped when the test finishes.
 */
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Misdeed } from '../../../../local-server/frame/mischief';
import { startTestHubClient, type TestHubSetup } from '../../../../testing/fixtures/test-hub-client';
import { resolveHubUrl } from '../link/hub-address';

const PAIR = '/v1/device/pair';
/**
 * Answers 201 with a body of the test's choosing, so that the request gets past the status and the
 * content alone decides.
 */
const created =
  (body: object): Misdeed =>
  (_, response) =>
    void response.writeHead(201).end(JSON.stringify(body));

async function setup(given?: TestHubSetup) {
  const t = await startTestHubClient(given);
  onTestFinished(t.stop);
  return Object.assign(t, { file: join(t.userData, 'hub/credentials.bin') });
}

test('a code pairs however it is typed, once, and the link is back after a restart', async () => {
  const t = await setup();
  // A code like ABCDE-FGHJK is typed here as "abcde – fghjk", with an en dash between spaces. Case
  // and separators must both be evened out before it is sent.
  const typed = t.newCode().toLowerCase().replace('-', ' \u2013 ');
  // Both are started before either has ended. The second has to wait its turn and then finds the
  // device paired, so its own valid code is not used up.
  const results = await Promise.all([t.hub.pair(typed), t.hub.pair(t.newCode())]);
  expect(results).toMatchObject([{ ok: true, device: { userRef: 'tester@example.org' } }, { error: 'already_paired' }]);
  const { device } = await t.reaches('connected');
  await t.restart();
  expect((await t.reaches('connected')).device).toEqual(device);
  expect(await t.hub.syncCredential()).toBeNull();
});

// Each row spoils one answer and names the error and the text that the user then gets. A redirect
// counts as a network failure because it is not followed, and an answer with an unusable token
// counts as one that was not recognized.
test.each<[string, Misdeed, string, RegExp]>([
  ['a lost answer', 'lose_answer', 'network', /same code/],
  [
    'a redirect',
    (_, response) => void response.writeHead(307, { Location: '/elsewhere' }).end(),
    'network',
    /same code/,
  ],
  ['429', { status: 429, retryAfterS: 5 }, 'rate_limited', /in 5 seconds/],
  ['503', { status: 503 }, 'server', /HTTP 503/],
  [
    'a token that would break a header',
    created({ device_id: 'd', token: 'aaaa\r\nbbbb' }),
    'server',
    /wasn't recognized/,
  ],
])('after %s the same code still pairs', async (_, misdeed, error, text) => {
  const t = await setup();
  const code = t.newCode();
  // Only the first try may meet the misdeed: the second one sends the same code and has to get
  // through.
  t.rig.server.mischief.answer(PAIR, misdeed, 1);
  expect(await t.hub.pair(code)).toEqual({ ok: false, error, message: expect.stringMatching(text) });
  await t.hub.pair(code);
  await t.reaches('connected');
});

test('nothing is sent without a keyring, for a code that is none, or from a release over plain HTTP', async () => {
  const appInfo = { version: '1.0.0', platform: 'linux', arch: 'x64', isPackaged: true } as const;
  const t = await setup({ appInfo, hubUrl: 'http://hub.example' });
  expect(await t.hub.pair('ABCDE-FGHI0')).toMatchObject({ error: 'invalid_code' });
  expect(await t.hub.pair(t.newCode())).toMatchObject({ message: expect.stringContaining('not HTTPS') });
  // The address is still plain HTTP, but the keyring is checked before it, so the message changes
  // to the one about the keyring.
  t.keyring.isThere = false;
  expect(await t.hub.pair(t.newCode())).toMatchObject({ message: expect.stringContaining('GNOME Keyring') });
  // Covers all three tries above: each was refused before a request went out.
  expect(t.rig.requests).toEqual([]);
  expect(resolveHubUrl(true, { HV_HUB_URL: t.rig.origin })).toMatch(/^https:/);
  expect(() => resolveHubUrl(false, { HV_HUB_URL: 'ftp://hub' })).toThrow('HV_HUB_URL tidak valid: ftp://hub');
});

test('a keyring that comes late is waited for; a file that cannot be read is set aside', async () => {
  const t = await setup();
  await t.connect();
  await t.restart(() => Object.assign(t.keyring, { isThere: false }));
  expect(t.hub.status().lastError).toContain("isn't available yet");
  t.keyring.isThere = true;
  t.waitForRetry();
  await t.reaches('connected');

  // Other than a missing keyring, which leaves the pairing to be taken up later, a file with
  // unreadable content means that the user has to pair again.
  await t.restart(() => writeFileSync(t.file, 'rubbish'));
  expect(t.hub.status()).toMatchObject({
    connection: 'unpaired',
    device: null,
    lastError: expect.stringContaining('Pair this'),
  });
  // The whole list is compared, so nothing may be left under the old name, where the next start
  // would stumble over it again.
  expect(readdirSync(join(t.userData, 'hub'))).toEqual([expect.stringContaining('credentials.bin.unreadable-')]);
});

test("credentials that cannot be saved do not leave the former device's behind, and are saved later", async () => {
  const t = await setup();
  await t.connect();
  t.keyring.fails = true;
  // `pair` would answer `already_paired` here. Only a pairing through the account may replace a
  // device.
  await t.hub.pairAccount(t.newCode());
  expect((await t.reaches('connected')).lastError).toContain("couldn't be saved");
  // The old file has to go even though the new one could not be written, or a restart would bring
  // the former device back.
  expect(existsSync(t.file)).toBe(false);
  t.keyring.fails = false;
  t.hub.reconnect();
  expect((await t.reaches('connected')).lastError).toBeNull();
  expect(existsSync(t.file)).toBe(true);
});

test('unpairing says so when the credentials stay on the disk', async () => {
  const t = await setup();
  const link = await t.connect();
  rmSync(t.file);
  // A folder in the place of the file makes the removal fail, whatever rights the user running the
  // tests has.
  mkdirSync(t.file);
  await expect(t.hub.unpair()).rejects.toThrow('still paired');
  // The link is closed although `unpair` failed, while the device stays in the status, so that the
  // user can try again as the last lines do.
  expect((await link.closed).reason).toBe('unpair');
  expect(t.hub.status().device).not.toBeNull();
  rmSync(t.file, { recursive: true });
  await t.hub.unpair();
  expect(t.hub.status()).toMatchObject({ connection: 'unpaired', device: null, lastError: null });
});

const [A, B] = ['a', 'b'].map((digit) => `${digit.repeat(8)}-0000-4000-8000-000000000000`);
// Permissions outlive a new pairing only if both pairings name the same account. Two pairings
// without one prove nothing about the owner, so the third row expects them to be taken back.
test.each([
  ['the same account', A, A, true],
  ['another account', A, B, false],
  ['no account, twice', undefined, undefined, false],
])("a new pairing with %s, and the assistant's permissions", async (_, first, second, isKept) => {
  const t = await setup({ resolveProxy: () => new Promise(() => {}) }); // no link, or the made-up token would be revoked
  function pairAs(account_id?: string) {
    t.rig.server.mischief.answer(
      PAIR,
      created({ device_id: 'd', token: 'a-device-token', account_id, desktop_client_id: A }),
      1,
    );
    return t.hub.pairAccount(t.newCode());
  }
  await pairAs(first);
  const { id } = t.registry.add({ type: 'whatsapp' });
  t.registry.update(id, { ai: { read: true } });
  await pairAs(second);
  expect(t.registry.get(id)?.ai.read).toBe(isKept);
  // The token is handed out for syncing only when the pairing carried an account; without one the
  // answer is null.
  expect(await t.hub.syncCredential()).toBe(second ? 'a-device-token' : null);
});
