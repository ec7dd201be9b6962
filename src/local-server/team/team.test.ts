// Team access on the server: an owner's desktop that the test plays, and a member's desktop and browser.
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TEAM_LIMITS } from '../../shared/sharing/team-contract';
import { bringDesktop, call, connect, serviceEntry, signIn, type Wire } from '../../testing/fixtures/scripted-desktop';
import { startTestServer, type TestServer } from '../../testing/fixtures/test-server';
import { DAY_MS } from '../frame/clock';

/**
 * What the played desktop says it can do; a test passes an empty list to play one that knows
 * nothing of teams.
 */
const FEATURES = ['team', 'live_view', 'live_view.team', 'inbox'];
const OPEN = { team: { enabled: true }, live_view: { enabled: true, pin_set: false } };
/**
 * The owner gives control, but the desktop below offers only viewing for `wa`. The lesser of the
 * two is what the live stream test expects.
 */
const GIVEN = { read: true, send: true, liveView: 'control' };

let rig: TestServer;
let desk: Awaited<ReturnType<typeof bringDesktop>>;
let owner: Browser;
let member: Browser;
beforeEach(async () => {
  rig = await startTestServer();
  desk = await bringDesktop(rig.server, rig.account().id);
  await desk.link.sendInventory([serviceEntry('wa', { live_view: 'view' }), serviceEntry('tg')], FEATURES, OPEN);
  owner = await openBrowser(rig.account().id);
  member = await openBrowser(rig.server.accounts.create({ email: 'budi@example.org', name: 'Budi' }).id);
});
afterEach(async () => {
  await rig.stop();
  // Looked at after the stop, so that faults during shutdown count too. An error that a test's own
  // answers did not show still fails it here.
  expect(rig.faults).toEqual([]);
});

type Browser = Awaited<ReturnType<typeof openBrowser>>;
/**
 * Enters as a person would: the secret stands behind `#c=` in the handoff address and is exchanged
 * for a cookie and a session key. Later requests need both.
 */
async function openBrowser(accountId: string) {
  const secret = rig.server.handoffs.make(accountId, '/').url.split('#c=')[1];
  const entered = await call(rig.origin, '/web/handoff', { body: { secret } });
  // Only the part before the first semicolon is the cookie; the rest are its attributes.
  const headers = { Cookie: entered.headers.get('Set-Cookie')!.split(';')[0]!, 'X-HV-Session': entered.json.key };
  const ask = (path: string, body?: object) => call(rig.origin, `/web/${path}`, { headers, body });
  return { accountId, ask };
}

async function invite(role = 'agent') {
  // The first call makes the team and later ones find it, so a test can invite several times.
  if (!(await owner.ask('team')).json.own) await owner.ask('team', { name: 'Toko' });
  return (await owner.ask('team/invitations', { role })).json;
}
const share = (account: string, rights = GIVEN) =>
  owner.ask(`team/members/${member.accountId}/share`, { deviceId: desk.device.device_id, account, ...rights });
async function joinAndShare(account = 'wa', rights = GIVEN) {
  // Joining comes first, because a share refers to a row in team_members.
  const { teamId } = (await member.ask('team/join', await invite())).json;
  await share(account, rights);
  return teamId as string;
}
const command = (type: string, account: string | undefined = 'wa') =>
  member.ask('commands', { deviceId: desk.device.device_id, type, account, payload: {} });

/** Follows a team as a desktop does. `next` answers the next event, which must be of that kind. */
async function follow(teamId: string) {
  const login = await signIn(rig.server, member.accountId);
  const headers = { Authorization: `Bearer ${login.access_token}`, 'X-HV-Team': teamId };
  const response = await fetch(`${rig.origin}/v1/desktop/team/live`, { headers });
  // A refusal comes as JSON with an error code before any stream begins. The answer keeps the same
  // shape, so a test can read `code` in both cases.
  if (response.status !== 200) return { code: ((await response.json()) as Wire).error.code, next: async () => null };
  const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader();
  // What has arrived but not been read yet: one chunk may hold half an event or several.
  let rest = '';
  async function next(kind: string): Promise<Wire> {
    while (!rest.includes('\n\n')) {
      const { done, value } = await reader.read();
      if (done) throw new Error('the stream has ended');
      rest += value;
    }
    const [event = ''] = rest.split('\n\n');
    // The 2 stands for the blank line. From `event: a`, a blank line and `event: b`, the first is
    // taken and `event: b` stays for the next call.
    rest = rest.slice(event.length + 2);
    // A line that starts with a colon is only the beat, so it is skipped.
    if (event.startsWith(':')) return next(kind);
    expect(event).toContain(`event: ${kind}\n`);
    // The 6 is the length of `data: `. The JSON ends with the event, as `JSON.stringify` writes no
    // line breaks here.
    return JSON.parse(event.slice(event.indexOf('data: ') + 6));
  }
  // The greeting is read here, so that callers begin with the first state.
  expect((await next('hello')).features).toEqual(['team']);
  return { code: null, next };
}

test('an invitation lets one person in, once and not for long, and both accounts say so', async () => {
  // Both are made before the clock moves, so that `late` can expire without having been used.
  const [used, late] = [await invite('admin'), await invite()];
  // Looking at an invitation does not use it up: the same one is joined with below.
  expect((await member.ask('team/invitation', used)).json).toEqual({
    role: 'admin',
    name: 'Toko',
    ownerName: 'Tester',
  });
  // The refused owner leaves the invitation unused, and the member can still join with it.
  expect((await owner.ask('team/join', used)).code).toBe('own_team');
  const { teamId } = (await member.ask('team/join', used)).json;
  expect((await member.ask('team/join', used)).json).toEqual({ teamId }); // the first answer may have been lost
  const stranger = await openBrowser(rig.server.accounts.create({ email: 'c@example.org', name: 'C' }).id);
  expect((await stranger.ask('team/join', used)).code).toBe('invitation_used');
  // Eight days are one more than an invitation lasts. The code is the same as for a used one.
  rig.server.clock.shift(8 * DAY_MS);
  expect((await stranger.ask('team/join', late)).code).toBe('invitation_used');

  const me = async ({ accountId }: Browser) => {
    const { access_token: token } = await signIn(rig.server, accountId);
    return (await call(rig.origin, '/v1/desktop/me', { token })).json;
  };
  const { team, teams } = await me(owner);
  expect([team.enabled, team.members, teams]).toEqual([
    true,
    [{ id: member.accountId, name: 'Budi', role: 'admin' }],
    [],
  ]);
  const joined = await me(member);
  // Belonging to a team does not give the account one of its own.
  expect(joined.team).toBeNull();
  expect(joined.teams).toMatchObject([{ team_id: teamId, name: 'Toko', owner_name: 'Tester', status: 'active' }]);
});

test('the server refuses what a member was not given, and names the member to the desktop', async () => {
  // There is no team yet, so the computer is as good as unknown to the member.
  expect((await command('conversation.read')).status).toBe(404);
  await joinAndShare('wa', { ...GIVEN, send: false });
  // The played desktop sends back what it was told about the caller, which makes that visible in
  // the result.
  desk.link.answerWith(({ origin, actor }) => ({ ok: true, result: { origin, actor } }));

  expect((await command('conversation.read')).json.result).toEqual({
    origin: 'web',
    actor: { kind: 'member', id: member.accountId },
  });
  // The first lacks the right to send and the second names a service that was not shared. The
  // others are refused although the member may read `wa`.
  const refused = [
    await command('message.send'),
    await command('conversation.read', 'tg'),
    await command('unread.list'),
    await command('app.lock', undefined),
    await command('service.reload'),
  ];
  expect(refused.map(({ code }) => code)).toEqual(Array(5).fill('permission_denied'));
  // The same command passes once sending is given, so the refusal above came from the right alone.
  await share('wa');
  expect((await command('message.send')).json.ok).toBe(true);
  await owner.ask(`team/members/${member.accountId}/remove`, {});
  // Not 403 but 404: after the removal the computer is unknown to them again.
  expect((await command('message.send')).status).toBe(404);
});

test('what a member has asked for is called back with the right to it, and nothing else is', async () => {
  await joinAndShare();
  // Gives commands straight to the hub. `actor` serves only as a flag here: when it is set, the
  // member's account is filled in.
  const give = (type: string, actor: object | undefined) =>
    rig.server.hub.commands.give({
      ...{ deviceId: desk.device.device_id, type, account: 'wa', origin: 'web' },
      ...(actor && { actor: { kind: 'member', id: member.accountId } }),
    });
  const [sending, reading] = [give('message.send', member), give('conversation.read', member)];
  // Has no member behind it, so it must never be called back. Its id would otherwise turn up among
  // those compared below.
  give('message.send', undefined);
  const calledBack = async () => (await desk.link.next('command_revoked')).command_id;
  // Reading stays, so only the command that sends may be called back.
  await share('wa', { ...GIVEN, send: false });
  expect(await calledBack()).toBe(sending);
  await owner.ask(`team/members/${member.accountId}/remove`, {});
  // The removal takes both rights, so both ids come, that of `sending` for the second time.
  expect([await calledBack(), await calledBack()]).toEqual([sending, reading]);
});

test('the live stream follows the owner computer, and says why it offers nothing', async () => {
  const { next } = await follow(await joinAndShare());
  // Boils a state down to four values: online, the reason, unread, and access of the first
  // service. The last two are undefined when no service is listed.
  const channel = async () => {
    const [{ online, services_hidden_reason, services }] = (await next('state')).devices;
    return [online, services_hidden_reason, services[0]?.unread, services[0]?.team_access];
  };
  // Shared as control, but the computer offers `view`, and that is what counts.
  const all = { read: true, send: true, live_view: 'view', blocked: { read: null, send: null, live_view: null } };
  expect(await channel()).toEqual([true, null, 0, all]);

  const wa = (more: object) => serviceEntry('wa', { live_view: 'view', ...more });
  // Each case holds the features, the settings, the fields of the service, and what is expected
  // after `online`. Neighbouring cases must differ in their result: an unchanged state is not
  // sent, and the test would wait for it.
  const cases: Array<[string[], object, object, unknown[]]> = [
    [FEATURES, OPEN, { unread: 7 }, [null, 7, all]],
    [
      FEATURES,
      { ...OPEN, live_view: { enabled: false } },
      { unread: 7, web: { read: false, send: false } },
      [
        null,
        0,
        {
          read: false,
          send: false,
          live_view: 'off',
          blocked: { read: 'pc_local', send: 'pc_local', live_view: 'pc_live_view' },
        },
      ],
    ],
    [FEATURES, { ...OPEN, team: { enabled: false } }, {}, ['team_device_disabled', undefined, undefined]],
    [FEATURES, { ...OPEN, web_control: false }, {}, ['web_control_disabled', undefined, undefined]],
    [[], OPEN, {}, ['team_unsupported', undefined, undefined]],
  ];
  for (const [features, more, service, expected] of cases) {
    await desk.link.sendInventory([wa(service)], features, more);
    expect(await channel()).toEqual([true, ...expected]);
  }
  // Away is not hidden: the channel stays listed, without a reason, but nothing is known of its
  // access.
  desk.link.socket.terminate();
  expect(await channel()).toEqual([false, null, 0, null]);
  await connect(rig.origin, desk.device.token);
  // Connected again but still without an inventory. The reason says so, and the channel is listed
  // all the same.
  expect(await channel()).toEqual([true, 'team_unavailable', 0, null]);
});

test('a channel keeps its place when its rights change', async () => {
  await joinAndShare('wa');
  await share('tg');
  // Asks the server directly, as live view does, since the order of the services is the point.
  const watchable = () => rig.server.team.access.watchableBy(member.accountId);
  const before = watchable();
  for (const account of ['wa', 'tg']) {
    // Taking away sending rewrites the row but leaves live view alone. If the list went by order
    // of writing, `wa` would move behind `tg` in the first round.
    await share(account, { ...GIVEN, send: false });
    expect(watchable()).toEqual(before);
  }
});

test('a desktop hears of no more watched services than it takes, and first of those that it has', async () => {
  const teamId = await joinAndShare('wa');
  const { shares, access } = rig.server.team;
  const gone = { deviceId: desk.device.device_id, service: 'whatsapp', name: '', read: true, send: false } as const;
  // Together with `wa` this is one share more than a desktop takes. By name `gone-0` and the rest
  // come before `wa`, so without the sorting by presence it would be `wa` that is cut off.
  for (let number = 0; number < TEAM_LIMITS.viewerServicesMax; number++) {
    shares.set(teamId, member.accountId, { ...gone, account: `gone-${number}`, liveView: 'view' });
  }
  const { services } = access.watchableBy(member.accountId)[0]!.member;
  expect([services.length, services[0]?.account]).toEqual([TEAM_LIMITS.viewerServicesMax, 'wa']);
});

test('a stream ends with the reason, and the next one is refused with it', async () => {
  const teamId = await joinAndShare();
  const { teams } = rig.server.team;
  // What bars the member, the event that the running stream ends with, the code that a new stream
  // is refused with, and how to undo it.
  const cases: Array<[() => unknown, string, string, () => unknown]> = [
    [
      () => rig.server.configuration.change('features', { team: false }),
      'team_disabled',
      'team_disabled',
      () => rig.server.configuration.change('features', { team: true }),
    ],
    [
      () => teams.change(teamId, member.accountId, { status: 'mfa_required' }),
      'status_changed',
      'team_mfa_required',
      () => teams.change(teamId, member.accountId, { status: 'active' }),
    ],
    [() => teams.remove(teamId, member.accountId), 'removed', 'team_not_member', () => {}],
  ];
  for (const [bar, notice, code, undo] of cases) {
    const { next } = await follow(teamId);
    // Waits until the stream has told its state, so that the bar falls on a stream that is under
    // way.
    await next('state');
    await bar();
    expect((await next('notice')).event).toBe(notice);
    expect((await follow(teamId)).code).toBe(code);
    // Puts things back for the next case. The removal comes last because it has no way back here.
    undo();
  }
  // A team that does not exist looks the same as one that the person is not in.
  expect((await follow(randomUUID())).code).toBe('team_not_member');
});

test('a member sees in the dashboard what was shared and nothing else', async () => {
  const teamId = await joinAndShare('wa', { ...GIVEN, send: false });
  const { access_token: token } = await signIn(rig.server, member.accountId);
  // The member's desktop asks for a page of someone else's computer, which is why the team goes
  // with it.
  const body = { target: 'team_inbox', team_id: teamId, device_id: desk.device.device_id, account: 'wa' };
  const { url } = (await call(rig.origin, '/v1/desktop/web-handoff', { token, body })).json;
  const entered = await call(rig.origin, '/web/handoff', { body: { secret: url.split('#c=')[1] } });
  expect(entered.json.path).toBe(`/devices/${body.device_id}?service=wa&tab=inbox&team=${teamId}`);

  const headers = { Cookie: entered.headers.get('Set-Cookie')!.split(';')[0]!, 'X-HV-Session': entered.json.key };
  const live = await fetch(`${rig.origin}/web/live?team=${teamId}&device=${body.device_id}&account=wa`, { headers });
  const lines = live.body!.getReader();
  // Takes each chunk for one whole JSON document.
  const next = async () => JSON.parse(Buffer.from((await lines.read()).value!).toString());
  const { computers, people, team } = await next();
  expect([people[rig.account().id], team.name]).toEqual(['Tester', 'Toko']);
  expect(computers).toHaveLength(1);
  // The owner withheld sending, so reading is the only capability left.
  expect(computers[0].inventory.services).toMatchObject([{ account: 'wa', capabilities: ['conversation.read'] }]);
  // The owner's desktop is asked to watch only the service that was shared.
  expect((await desk.link.next('inbox_watch')).watch).toEqual([{ account: 'wa', snapshot: true }]);

  // A short loss of the link must not look like a closed channel: the page would drop what is being written.
  desk.link.socket.terminate();
  // The computer stays in the list with its inventory gone, both while it is away and when it is
  // back but has not told yet.
  expect((await next()).computers).toMatchObject([{ isOnline: false, inventory: null }]);
  await connect(rig.origin, desk.device.token);
  expect((await next()).computers).toMatchObject([{ isOnline: true, inventory: null }]);
});
