/*
 * Drives the whole team service with a fake account, hub and lock, a browser host in memory, a
 * temporary folder and a clock moved by hand. A test changes `world`, which the fakes read on each
 * call, then uses `learn` or `signInAs` to emit the event that makes the service look again. What
 * the service shows or opens outside the panel gathers in `seen`. The tests call `start` before
 * `learn`, then check gates, notices, PIN rules, the sent-by record and the panel, including
 * account changes in the middle of loading.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createEvent } from '../../../shared/base/event';
import type { TeamOpenRequest } from '../../../shared/sharing/team-dashboard';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import type { TeamStatus } from '../../../ui/state/live-resources/team-status-record';
import { nullLogger as log } from '../../base/logging/logger';
import type { SystemNotificationOptions } from '../../desktop/notifications/system-notice';
import type { DesktopMeInfo } from '../../online/account/contract';
import type { OpenOptions } from './panel/open-item';
import { createTeamPanelHost } from './panel/panel-host';
import type { TeamDeps } from './team-deps';
import { createTeamService } from './team-service';

const ORIGIN = 'https://app.halvana.example';
const [OWNER, BUDI, SARI, TEAM, DEVICE] = Array.from({ length: 5 }, () => randomUUID()) as [
  string,
  string,
  string,
  string,
  string,
];
const [OWNER_PIN, PIN] = ['204816', '482916'];
const AS_BUDI = { kind: 'member', id: BUDI } as const;
const HOME = { teamId: TEAM, view: 'home' } as const;

/**
 * The roster of the account's own team. Only Budi has a name, so the others show what is displayed
 * for an empty one.
 */
const rosterOf = (...ids: string[]) => ({
  version: 1,
  enabled: true,
  members: ids.map((id) => ({ id, name: id === BUDI ? 'Budi' : '', role: 'agent' as const })),
});
/**
 * The other direction: a team of somebody else that this account belongs to. It arrives under
 * `teams`, the own roster under `team`.
 */
const membership = { team_id: TEAM, name: 'Toko', owner_name: 'Sari', role: 'agent', status: 'active', joined_at: '' };

function setup(file?: object) {
  const userData = mkdtempSync(join(tmpdir(), 'team-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  if (file) writeFileSync(join(userData, 'team.json'), JSON.stringify(file));
  const timers = createManualTimers(1_800_000_000_000);
  const host = createMemoryHost();
  const accountChanged = createEvent<never>(console.error);
  const fetched = createEvent<DesktopMeInfo>(console.error);
  const never = () => () => {};
  // The fakes below read these when called, so a test can change them after the service was made.
  const world = {
    account: { id: OWNER } as { id: string } | null,
    me: {} as Partial<DesktopMeInfo>,
    hasLock: false,
    isHubReady: true as boolean | null,
    /** The time of day is wrong by this. */
    aheadMs: 0,
  };
  const seen = { notices: [] as SystemNotificationOptions[], toasts: [] as string[], opened: [] as string[] };
  const webHandoffTeam = vi.fn(async () => ({ url: `${ORIGIN}/auth/handoff#c=${'x'.repeat(43)}`, expiresAt: '' }));
  const readAgain = vi.fn(async () => {});
  const team = createTeamService({
    userData,
    appVersion: '0.1.0',
    apiUrl: ORIGIN,
    appUrl: ORIGIN,
    isHandoffUrl: (address) => address.startsWith(`${ORIGIN}/auth/handoff#c=`),
    settings: { get: () => ({ lock: { app: world.hasLock, services: [] } }) as never },
    secrets: {
      isAvailable: () => true,
      encrypt: (text) => Buffer.from(text),
      decrypt: (bytes) => Buffer.from(bytes).toString(),
    },
    account: {
      signedInAs: () => world.account,
      onChange: accountChanged.on,
      // Without a token, and with a `fetch` that rejects, no team stream gets through. Teams are
      // therefore known from the account data alone, and their channels stay unknown.
      accessToken: async () => null,
      versionUnsupported: () => false,
      desktopMe: () => world.me,
      onDesktopMe: fetched.on,
      readAgain,
      webHandoffTeam,
      config: { accessToken: async () => null },
    } as unknown as TeamDeps['account'],
    hub: { teamSupported: () => world.isHubReady, onTeamSupportedChange: never } as TeamDeps['hub'],
    ownerPin: () => ({
      prove: async (pin) => (pin === OWNER_PIN ? { ok: true } : { ok: false, reason: 'owner_pin_wrong' }),
      matches: async (pin) => pin === OWNER_PIN,
    }),
    lock: {
      status: () => ({ configured: world.hasLock }) as never,
      unlock: async (pin) => (pin === '731905' ? { ok: true } : { ok: false, reason: 'wrong', retryAt: null }) as never,
    },
    privacyScreen: { onChange: never },
    views: { showPanel: () => true, onPanelDetached: never },
    loadPanelHost: async () => createTeamPanelHost({ host, dashboardOrigin: ORIGIN, equipPage() {}, timers, log }),
    fetch: async () => Promise.reject(new Error('offline')),
    openBrowser: async (address) => void seen.opened.push(address),
    notify: (notice) => void seen.notices.push(notice),
    notifyUser: ({ message }) => void seen.toasts.push(message),
    showWindow() {},
    isWindowFocused: () => true,
    lang: () => 'en',
    // Apart from the timers on purpose: `aheadMs` moves the time of day while the monotonic clock
    // runs on evenly.
    now: () => timers.monotonicMs() + world.aheadMs,
    random: () => 0,
    timers,
    log,
  });
  /** Answers once the code that this needs was loaded. */
  const learn = async (me: object) => {
    Object.assign(world.me, me);
    fetched.emit(world.me as DesktopMeInfo);
    await vi.dynamicImportSettled();
  };
  // The account data is emptied before the event, as the new account has not been fetched yet. A
  // test has to call `learn` again for it.
  const signInAs = (id: string | null) => {
    world.account = id === null ? null : { id };
    world.me = {};
    accountChanged.emit(undefined as never);
  };
  const status = () => team.status() as TeamStatus;
  // The async wrapper turns an error thrown straight away into a rejection, so that each refusal
  // can be tested in the same way.
  const open = async (request: TeamOpenRequest, options?: OpenOptions) => team.open(request, options);
  return { team, open, world, seen, timers, host, status, learn, signInAs, webHandoffTeam, readAgain };
}

test('a member is admitted only by the switch, a PIN and the roster, once there is one', async () => {
  const { team, learn, signInAs } = setup();
  // `liveViewMember` is missing until its code is loaded, which is read as no access.
  const liveViewGate = () => (team.liveViewMember ? team.liveViewMember.gate(BUDI) : 'access_revoked');
  const gate = () => [team.commandGate(AS_BUDI), liveViewGate()];
  expect(gate()).toEqual(['team_disabled', 'access_revoked']);
  team.start();
  await learn({ team: rosterOf(BUDI) });
  // Switch and roster are enough for commands, but live view also wants a PIN.
  expect(gate()).toEqual([null, 'access_revoked']);
  expect(await team.setMemberPin(BUDI, PIN, OWNER_PIN)).toEqual({ ok: true });
  expect(gate()).toEqual([null, null]);

  // The listener asks the gate while it is being told. This proves that the new state is in place
  // before the news goes out, so a listener that checks at once does not see the old answer.
  const heard = vi.fn(() => void seenAtGate.push(liveViewGate()));
  const seenAtGate: unknown[] = [];
  team.onMemberAccessChange(heard);
  await team.setEnabled(false);
  expect([gate(), seenAtGate.at(-1)]).toEqual([['team_disabled', 'access_revoked'], 'access_revoked']);
  await team.setEnabled(true);
  signInAs(null);
  expect(gate()).toEqual([null, 'access_revoked']);
  // The PIN outlived the sign-out: the gate opens again before a roster has come.
  signInAs(OWNER); // its roster is still to come
  expect(gate()).toEqual([null, null]);
  // Losing the team, unlike signing out, deletes the PIN. When the same member returns below, live
  // view stays closed until a new one is set.
  await learn({ team: null });
  expect([gate(), team.liveViewMember!.pin(BUDI).set]).toEqual([['team_disabled', 'access_revoked'], false]);
  await learn({ team: rosterOf(BUDI) });
  expect(gate()).toEqual([null, 'access_revoked']);

  const callsBefore = heard.mock.calls.length;
  await team.stop();
  expect(heard).toHaveBeenCalledTimes(callsBefore); // or live view would name the wrong reason
});

test('a member who is not in the roster yet is admitted, and the roster is read again, but seldom', async () => {
  const { team, learn, readAgain, timers, world } = setup();
  // The roster is read while the clock is 7 hours ahead, then the clock is put right. If the pause
  // between readings were measured by time of day, the next one would be held up for those 7
  // hours.
  world.aheadMs = 7 * 60 * 60_000;
  team.start();
  await learn({ team: rosterOf() });
  world.aheadMs = 0;
  // Three commands from an unknown member are let through and lead to one reading, which happens
  // within about 5 seconds and not at once.
  for (let count = 0; count < 3; count++) expect(team.commandGate(AS_BUDI)).toBeNull();
  expect(readAgain).not.toHaveBeenCalled();
  timers.advance(5_010);
  expect(readAgain).toHaveBeenCalledTimes(1);
});

test('only members who came after the first roster are announced, three at a time', async () => {
  const { team, learn, seen } = setup();
  team.start();
  // Sari was there at the first look and is no news, so no notice appears.
  await learn({ team: rosterOf(SARI) });
  expect(seen.notices).toEqual([]);
  // Four newcomers, but only three notices. The two after Budi have an empty name and get the
  // general one.
  await learn({ team: rosterOf(BUDI, ...Array.from({ length: 3 }, () => randomUUID())) });
  expect(seen.notices.map(({ title }) => title)).toEqual([
    'New team member: Budi (Agent)',
    'New team member: Team member (Agent)',
    'New team member: Team member (Agent)',
  ]);
});

test('a new PIN is refused in the order that gives nothing away', async () => {
  const { team, learn, timers } = setup();
  team.start();
  await learn({ team: rosterOf(BUDI) });
  const reason = async (...pin: [string, string, string]) => {
    const result = await team.setMemberPin(...pin);
    return result.ok || result.reason;
  };
  // Each case breaks one rule later in the order. In the third, the new PIN equals the owner's but
  // the proof is wrong: the answer must be `owner_pin_wrong`, since `pin_same_as_owner` would
  // confirm the owner's PIN to someone who does not know it.
  expect([
    await reason(SARI, PIN, OWNER_PIN),
    await reason(BUDI, '123456', OWNER_PIN),
    await reason(BUDI, OWNER_PIN, '909091'),
    await reason(BUDI, OWNER_PIN, OWNER_PIN),
  ]).toEqual(['not_member', 'pin_weak', 'owner_pin_wrong', 'pin_same_as_owner']);
  // With the four above this makes 21 refused attempts without the clock moving. After them even a
  // correct request has to wait, here for a minute.
  for (let count = 0; count < 17; count++) await reason(BUDI, '123456', OWNER_PIN);
  expect(await team.setMemberPin(BUDI, PIN, OWNER_PIN)).toEqual({
    ok: false,
    reason: 'throttled',
    retryAt: new Date(timers.monotonicMs() + 60_000).toISOString(),
  });
});

test('the hub hears of the switch and of locked PINs, until the lock is over', async () => {
  const { team, world, learn, timers } = setup();
  const changes = vi.fn();
  team.onInventoryChange(changes);
  team.start();
  await learn({ team: rosterOf(BUDI) });
  await team.setMemberPin(BUDI, PIN, OWNER_PIN);
  expect(team.inventoryTeam()).toEqual({ enabled: true, member_pins: [BUDI], member_pin_locks: [] });
  // Five wrong PINs in a row lock the member.
  for (let count = 0; count < 5; count++) await team.liveViewMember!.check(BUDI, '909091');
  expect(team.inventoryTeam()?.member_pin_locks).toEqual([
    { id: BUDI, until: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/) },
  ]);
  // Forgets the news of the switch, the PIN and the lock, so that the count below covers only the
  // end of the lock.
  changes.mockClear();
  // The lock lasts 15 minutes; the extra 250 ms leave room for the timer that tells of its end.
  // One change is expected, and the list of locks is empty by then.
  timers.advance(15 * 60_000 + 250);
  expect([changes.mock.calls.length, team.inventoryTeam()?.member_pin_locks]).toEqual([1, []]);
  // Null means it is not known whether the hub supports teams, and then nothing is reported.
  world.isHubReady = null;
  expect(team.inventoryTeam()).toBeNull();
});

test('a message is remembered for whoever had it sent, while there are members', async () => {
  const { team, learn } = setup();
  team.start();
  await learn({ team: rosterOf() });
  const { begin, record, lookup, end } = team.sentBy!;
  // The command starts while the roster is empty. Who is behind it is noted anyway, but `record`
  // writes nothing until there are members: `early` is lost, and `own` is kept under the same
  // command once Budi has joined.
  begin('1', 'web', null);
  record('1', 'wa', 'early', '');
  await learn({ team: rosterOf(BUDI) });
  record('1', 'wa', 'own', '');
  begin('2', 'web', AS_BUDI);
  record('2', 'wa', 'member', '');
  end('2');
  // After `end` nobody is known for command 2, so `late` is not recorded.
  record('2', 'wa', 'late', '');
  const ids = ['early', 'own', 'member', 'late'];
  expect(ids.map((id) => lookup('wa', id, ''))).toEqual([null, { kind: 'owner', id: OWNER }, AS_BUDI, null]);
  // Without a team, `lookup` answers null for a message that was found a moment ago.
  await learn({ team: null });
  expect(lookup('wa', 'own', '')).toBeNull();
});

test('a team opens for a member who gives the lock its PIN, and by one sign-in to the dashboard', async () => {
  const { team, open, world, seen, host, status, learn, signInAs, webHandoffTeam, timers } = setup();
  const settle = () => timers.advanceAsync(300);
  team.start();
  await expect(open(HOME)).rejects.toMatchObject({ code: 'forbidden', message: /cannot be opened/ });
  await learn({ teams: [membership] });
  world.hasLock = true;
  await expect(open(HOME)).rejects.toMatchObject({ code: 'locked' });
  await expect(open(HOME, { pin: '000000' })).rejects.toThrow('Wrong app lock PIN.');
  // The PIN is right here, so the lock is passed and the refusal comes from the channel, which no
  // stream has listed.
  await expect(
    open({ teamId: TEAM, view: 'inbox', deviceId: DEVICE, account: 'wa' }, { pin: '731905' }),
  ).rejects.toThrow('This channel cannot be opened');

  await open(HOME, { pin: '731905' });
  await settle();
  expect([webHandoffTeam.mock.calls.length, status().panel?.state]).toEqual([1, 'ready']);
  const page = host.app.pages().at(-1)!;
  // Arriving at the dashboard itself shows that the sign-in worked. The next opening can therefore
  // reuse the page without a second handoff.
  host.drive.page(page).navigateInPage(`${ORIGIN}/?team=${TEAM}`);
  team.closePanel();
  // No PIN is given although the lock is still on: the one accepted before still counts.
  await open(HOME);
  await settle();
  expect([webHandoffTeam.mock.calls.length, host.app.pages().at(-1)]).toEqual([1, page]);
  // The browser does not share the panel's session and needs a handoff of its own, the second one.
  await open(HOME, { external: true });
  expect(seen.opened).toHaveLength(1);

  // Another account must not see the page of the last one, so the page is destroyed and not just
  // hidden. The opening below needs the third handoff, and the storage of the panel's session is
  // cleared for it.
  signInAs(SARI);
  expect([status().panel, page.isDestroyed]).toEqual([null, true]);
  world.hasLock = false;
  await learn({ teams: [membership] });
  await open(HOME);
  expect(webHandoffTeam).toHaveBeenCalledTimes(3);
  expect(host.drive.session(host.session('persist:hv-team-panel')).calls).toContain('clearStorage');

  // The server knows before the account data does that the membership is over. The refusal is
  // passed on to the caller, and the panel closes with a toast.
  webHandoffTeam.mockRejectedValueOnce(Object.assign(new Error('gone'), { apiCode: 'team_not_member' }));
  await expect(open(HOME, { external: true })).rejects.toThrow('gone');
  expect([seen.toasts, status().panel]).toEqual([['Your access to Toko has ended.'], null]);
});

test('an account that goes while its channels are loaded leaves none of them to the next', async () => {
  const { team, open, status, learn, signInAs } = setup();
  team.start();
  // Not awaited on purpose: the account changes while the code for shared channels is still
  // loading. What arrives afterwards belongs to the old account and must not be applied.
  void learn({ teams: [membership] });
  signInAs(SARI);
  await expect(open(HOME)).rejects.toMatchObject({ code: 'forbidden' });
  expect(status().memberOf).toEqual([]);

  const late = setup();
  late.team.start();
  void late.learn({ teams: [membership] });
  const opening = late.open(HOME);
  // The expectation is attached in the same step as `stop`, so the rejection is never left
  // unhandled. Stopping during the load must leave neither a page nor a timer behind.
  await Promise.all([late.team.stop(), expect(opening).rejects.toMatchObject({ code: 'not_implemented' })]);
  expect([late.host.app.pages(), late.timers.pending()]).toEqual([[], 0]);
});

test.each<[string, object[]]>([
  ['is blocked', [{ ...membership, status: 'mfa_required' }]],
  ['is gone', []],
])('the page of a team that %s is closed', async (_, teams) => {
  const { team, open, status, learn } = setup();
  team.start();
  await learn({ teams: [membership] });
  await open(HOME);
  expect(status().panel).toMatchObject({ teamId: TEAM });
  await learn({ teams });
  expect(status().panel).toBeNull();
});

test('a sign-in that comes late never reaches the panel of the next account', async () => {
  const { team, open, host, learn, signInAs, webHandoffTeam, timers } = setup();
  const addressFor = (who: string) => ({ url: `${ORIGIN}/auth/handoff#c=${who.repeat(43)}`, expiresAt: '' });
  let answer = (_address: ReturnType<typeof addressFor>) => {};
  // The first handoff hangs until `answer` is called, which lets the test deliver it after the
  // next account has signed in.
  webHandoffTeam.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  team.start();
  await learn({ teams: [membership] });
  const late = open(HOME);
  // Lets the first opening get as far as asking for its handoff; otherwise the account would
  // change before there was anything to come late.
  await timers.advanceAsync(0);

  signInAs(SARI);
  await learn({ teams: [membership] });
  webHandoffTeam.mockResolvedValueOnce(addressFor('s'));
  await open(HOME);
  // The old address arrives when the new account's page is already open. The late opening ends
  // without an error, and the page keeps the address made of `s`.
  answer(addressFor('o'));
  await late;
  await timers.advanceAsync(300);
  expect(host.app.pages().at(-1)!.url).toBe(addressFor('s').url);
});
