// When rounds run, and what the user's operations answer.
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type SyncComputer, type SyncWorld, startSyncWorld, syncInTurn } from '../../../../testing/fixtures/test-sync';
import { formatSyncCode, generateSyncSecret } from '../group/sync-code';
import type { SyncFailure } from '../group/sync-failure';
import { decideRetry } from './failure-rules';

/**
 * Runs whole computers from the sync fixture against its server and hub, and judges them by
 * status, request count and files left behind. A fresh world and a first computer are made before
 * each test. The member tests also form a group and let 3 s pass, so the start round is behind
 * them and the request counts begin from rest. Time moves through pass(), which lets the waits be
 * checked to the second against the values in sync-timing. The last test leaves the world aside
 * and asks decideRetry directly.
 */
const MINUTE_MS = 60_000;

let world: SyncWorld;
let one: SyncComputer;
beforeEach(async () => {
  world = await startSyncWorld();
  one = await world.addComputer();
});
afterEach(() => world.stop());

const version = () => one.sync.status().remoteVersion;
/**
 * A missing folder reads as an empty list, so "nothing is left" holds whether leaving removes the
 * files or the folder with them.
 */
const syncFiles = () => (existsSync(join(one.userData, 'sync')) ? readdirSync(join(one.userData, 'sync')) : []);
/**
 * Builds the whole answer of a refused operation. Where only a status error is compared, the tests
 * take its error part.
 */
const refusal = (code: string, text: RegExp) => ({ ok: false, error: { code, message: expect.stringMatching(text) } });
/**
 * Changes the account on the server alone. What the hub tells the computer is set apart with
 * changeStatus, so a test can have the two agree or differ.
 */
const setAccount = (status: 'active' | 'suspended') =>
  world.rig.server.accounts.change(world.rig.account().id, { status });

/**
 * Counts the requests that this computer makes while the time passes, by the growth of its asked
 * list. Requests made earlier do not count, so calls can be chained in one array: its elements are
 * awaited from left to right.
 */
async function requestsDuring(ms: number) {
  const before = one.asked.length;
  await one.pass(ms);
  return one.asked.length - before;
}

describe('a member', () => {
  beforeEach(async () => {
    // Covers startDelayMs (3 s), so that the round of reason 'start' does not fall into a test's
    // own counts.
    await world.formGroup(one);
    await one.pass(3_000);
  });

  test('sends a burst of changes once, and an endless one every minute', async () => {
    // Changes 4 s apart are closer than the 5 s push debounce, so each one puts the push off again
    // until the one-minute limit ends the wait.
    const changeEvery4s = async (times: number) => {
      for (let count = 0; count < times; count++) {
        one.addService('A');
        await one.pass(4_000);
      }
      return version();
    };
    // Changes at 0, 4 and 8 s, looked at after 12 s: the server still has version 1 from forming
    // the group.
    expect(await changeEvery4s(3)).toBe(1);
    // Brings the clock to 14 s, which is 6 s after the last change: 1 s to detect it and 5 s of
    // push debounce.
    await one.pass(2_000);
    // The second burst begins at 14 s. After fifteen changes 60 s have passed, yet the minute
    // counts from the detection a second later, so the version is still 2. The sixteenth change
    // carries the clock past that point and version 3 appears.
    expect([version(), await changeEvery4s(15), await changeEvery4s(1)]).toEqual([2, 2, 3]);
  });

  test('with automatic sync off keeps its changes for the next round', async () => {
    one.settings.update({ sync: { auto: false } });
    one.addService('A');
    // Neither the change nor its debounce may cause a request now. Nine minutes stay below the
    // 10-minute interval, whose round is the one that takes the change along.
    expect(await requestsDuring(9 * MINUTE_MS)).toBe(0);
    await one.pass(MINUTE_MS);
    expect(version()).toBe(2);
  });

  test('joins signals of the hub that come close together, and rounds that wait', async () => {
    one.hub.saySyncChanged();
    // The second signal comes while the timer of the first still runs. It must not restart the
    // wait, or the round would miss the next 500 ms.
    await one.pass(1_500);
    one.hub.saySyncChanged();
    // One request when 2 s have passed since the first signal, and none in the 10 s after it: the
    // second signal was absorbed and did not queue a round of its own.
    expect([await requestsDuring(500), await requestsDuring(10_000)]).toEqual([1, 0]);

    const before = one.asked.length;
    // Three calls at once must share a round, and all three promises must still settle.
    await Promise.all([one.sync.syncNow(), one.sync.syncNow(), one.sync.syncNow()]);
    expect(one.asked.length - before).toBe(1);
  });

  test('tries again after a failure, and at once when the network is back', async () => {
    one.world.isOnline = false;
    // A failed round does not reject syncNow. The failure is read from the status that it answers
    // with.
    expect(await one.sync.syncNow()).toMatchObject({ state: 'error', error: { code: 'network' } });
    // The first retry comes after 30 s, the second 60 s after that. Hence one request in the first
    // 30 s and none in the following 59 s.
    expect([await requestsDuring(30_000), await requestsDuring(59_000)]).toEqual([1, 0]);
    // The last second of the 60 s wait lets the second retry fail too. The next timed one is
    // minutes away, so a recovery within 2 s can only come from the wake.
    await one.pass(1_000);
    one.world.isOnline = true;
    one.wake();
    await one.pass(2_000);
    expect(one.sync.status()).toMatchObject({ state: 'idle', error: null });
  });

  test('of a suspended account rests for half an hour, or until the hub says that it is active', async () => {
    setAccount('suspended');
    // The flag has to be true first: the later resume depends on seeing it go from true to unset.
    one.hub.changeStatus({ accountInactive: true });
    expect((await one.sync.syncNow()).error?.code).toBe('account_inactive');
    // The 10-minute interval goes on ticking during the pause but must not reach the server. The
    // one request falls in the ten minutes after the half hour of SERVER_PAUSE_PROBE_MS.
    expect([await requestsDuring(30 * MINUTE_MS), await requestsDuring(10 * MINUTE_MS)]).toEqual([0, 1]);
    setAccount('active');
    // This is the news that decideResume answers with 'hub'. The round follows after the 2 s of
    // WAKE_DEBOUNCE_MS, long before another half hour is over.
    one.hub.changeStatus({ accountInactive: undefined });
    await one.pass(2_000);
    expect(one.sync.status().state).toBe('idle');
  });

  test('goes on a few seconds after missing services are back', async () => {
    for (const name of 'ABCDEF') one.addService(name);
    // Gives the six services time to be sent, so that their removal afterwards counts as a loss
    // from the group.
    await one.pass(10_000);
    const services = one.registry.list();
    for (const { id } of services) await one.registry.remove(id, { clearData: false });
    await one.pass(10_000);
    // Losing all six at once puts sync on hold, so the deletions are not passed on to other
    // devices.
    expect(await one.sync.syncNow()).toMatchObject({ state: 'error', error: { code: 'held' } });

    for (const service of services) one.registry.upsert(service);
    // One second is enough for the change to be detected but not for a push. The hold is therefore
    // lifted by the return of the services itself, and the request follows within the next 6 s.
    await one.pass(1_000);
    expect(one.sync.status()).toMatchObject({ state: 'idle', error: null });
    expect(await requestsDuring(6_000)).toBeGreaterThan(0);
    expect(one.registry.list()).toHaveLength(6);
  });

  test('whose device is refused asks the link once, and goes on with the new device', async () => {
    const { token } = one.hub;
    one.hub.token = `${token}x`;
    // The same computer is given twice, so a repeated refusal is covered as well: reconnects must
    // stay at 1.
    await syncInTurn(one, one);
    expect([one.sync.status().error?.code, one.hub.reconnects]).toEqual(['device_auth', 1]);
    one.hub.token = token;
    // A different device id changes what identityOf yields, which marks the cause of the failure
    // as possibly gone. The good token alone would not set off a round at once.
    one.hub.changeStatus({ device: { deviceId: 'new', name: '', userRef: '', pairedAt: '' } });
    await one.pass(2_000);
    expect(one.sync.status().state).toBe('idle');
  });

  test('stays one when the hub’s document cannot be deleted; after leaving nothing is left or runs', async () => {
    one.world.isOnline = false;
    // The text in brackets is 'sync.reason.network' put into the {reason} of
    // 'sync.err.deleteRemote'.
    await expect(one.sync.leave({ deleteRemote: true })).rejects.toThrow('(no connection to the server)');
    // A failed deletion must leave the membership as it was, so that the user can try again or
    // leave without deleting.
    expect(one.sync.status().enabled).toBe(true);
    await one.sync.leave({ deleteRemote: false });
    // Pending timers must be 0: start delay, interval, retries and debounces all have to end with
    // the membership.
    expect([one.sync.status().state, syncFiles(), one.timers.pending()]).toEqual(['off', [], 0]);
  });

  test('waits for a keyring that comes late, and never overwrites a key that it cannot read', async () => {
    await one.restart(() => Object.assign(one.world, { hasKeyring: false }));
    // A keyring that is not ready is a passing failure. The key file is still there, so the
    // computer stays enabled instead of turning up as off.
    expect(one.sync.status()).toMatchObject({ enabled: true, error: { message: expect.stringMatching(/not ready/) } });
    one.world.hasKeyring = true;
    // The 3 s of the start delay bring a new attempt, so no second restart is needed once the
    // keyring answers.
    await one.pass(3_000);
    expect(one.sync.status().state).toBe('idle');

    // Puts bytes in place of the key that this computer cannot decrypt. Unlike the late keyring,
    // waiting does not help here.
    await one.restart(() => writeFileSync(join(one.userData, 'sync/key.bin'), 'foreign'));
    expect(one.sync.status().error).toEqual(refusal('decrypt', /cannot be read on this computer/).error);
    // A key that cannot be read still counts as membership. Without this refusal a new group would
    // overwrite it.
    expect(await one.sync.create()).toEqual(refusal('already_enabled', /already on/));
    // Deleting the server's data needs the key, so the only way out is to leave without deleting.
    await expect(one.sync.leave({ deleteRemote: true })).rejects.toThrow('cannot be deleted from this device');
    await one.sync.leave({ deleteRemote: false });
    expect(syncFiles()).toEqual([]);
  });
});

test('a set-up that fails says why, and leaves nothing behind', async () => {
  // Belongs to an account of its own, so its group exists on the server but under another owner
  // than the account of the first computer.
  const stranger = await world.addComputer(world.rig.server.accounts.create({ email: 'x@example.org', name: 'X' }).id);
  const code = await world.formGroup(stranger);
  expect(await one.sync.join(code)).toEqual(refusal('group_other_account', /another Halvana account/));
  expect(await one.sync.join('HVS1-nonsense')).toEqual(refusal('invalid_code', /Invalid sync code/));
  // Well formed but unknown to the server. It shares the code invalid_code with the nonsense
  // above; only the message tells the two apart.
  expect(await one.sync.join(formatSyncCode(generateSyncSecret()))).toEqual(refusal('invalid_code', /not found/));
  one.world.isOnline = false;
  // "Try again in" belongs to the set-up text. A member would read that the retry is automatic,
  // which is not true of a set-up that has failed.
  expect(await one.sync.create()).toEqual(refusal('network', /Try again in/));
  // The network is still off here, yet the answer names the keyring: missing storage is reported
  // ahead of an unreachable server.
  one.world.hasKeyring = false;
  for (const answer of [await one.sync.create(), await one.sync.join(code)])
    expect(answer).toEqual(refusal('unknown', /keyring/));
  expect([one.sync.status().state, syncFiles(), one.timers.pending()]).toEqual(['off', [], 0]);
});

test('a group that is made before the sign-in reaches the hub later; its code is in no log', async () => {
  const { token } = one.hub;
  one.hub.token = null;
  const code = await world.formGroup(one);
  // The group exists on this computer although the server has never seen it, hence enabled work
  // with remoteVersion null.
  expect(one.sync.status()).toMatchObject({ remoteVersion: null, error: { code: 'account_required' } });
  one.hub.token = token;
  expect(await one.sync.syncNow()).toMatchObject({ state: 'idle', remoteVersion: 1 });
  // slice(5) drops the public prefix "HVS1-", so the pattern finds the secret part of the code.
  // The second half also catches any run of 32 lowercase hex digits.
  expect(one.logged.join()).not.toMatch(new RegExp(`${code.slice(5)}|[0-9a-f]{32}`));
});

test('a deleted group comes back only when the user asks, under its old code', async () => {
  const two = await world.addComputer();
  one.addService('A');
  const code = await world.formGroup(one, two);
  await two.sync.leave({ deleteRemote: true });
  expect((await one.sync.syncNow()).error?.code).toBe('group_gone');
  // A local change would normally lead to a push. After group_gone it must not, or this computer
  // would bring back what another one deleted on purpose.
  one.addService('B');
  // Eleven minutes cover both the push delay and one tick of the 10-minute interval.
  expect(await requestsDuring(11 * MINUTE_MS)).toBe(0);

  const status = await one.sync.recreate();
  expect([status.state, status.warning]).toEqual(['idle', undefined]);
  await two.sync.join(code);
  // B was added while the group was gone. Its arrival on the second computer shows that recreate
  // sends the present local data, not the state before the deletion.
  expect(two.names()).toEqual(['A', 'B']);
});

test('how long a retry waits', () => {
  // Network, fifth failure: the ladder says 600 s, the network cap makes it 300. Server, ninth:
  // past the end of the ladder, so its last step of 600 s holds. Rate limited: the longer of the
  // server's wish and the ladder wins, so 900 s beats 30 s, while a wish of 1 s still waits 30 s.
  // A null means that no retry is timed.
  const cases: Array<[SyncFailure, count: number, seconds: number | null]> = [
    [{ code: 'network' }, 5, 300],
    [{ code: 'server' }, 9, 600],
    [{ code: 'rate_limited', retryAfterMs: 900_000 }, 1, 900],
    [{ code: 'rate_limited', retryAfterMs: 1_000 }, 1, 30],
    [{ code: 'decrypt' }, 1, null],
  ];
  for (const [failure, count, seconds] of cases) {
    // The random source is fixed at 0.5 to make the waits exact. The && lets null through as null
    // instead of turning it into 0 ms.
    expect(decideRetry(failure, count, () => 0.5).retryMs).toBe(seconds && seconds * 1_000);
  }
});
