/*
 * Tests the path of a team's live stream from raw text to the sidebar, in layers. The parser, the
 * reconnect decision and the sidebar snapshot are called directly as plain functions. `follow`
 * runs the real stream against a local HTTP server with real timers, while `setup` gives the
 * collection of teams fake streams and a manual clock, so that minutes pass at once. In the tests
 * built on `setup`, account data must come first through `belong`, since that is what opens a
 * stream, and `goLive` then plays the server's part on the newest one.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Session } from '../../../../host/api';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger as log } from '../../../base/logging/logger';
import type { TeamMembership } from './member-team';
import { createMemberTeams } from './member-teams';
import { teamSidebarSnapshot } from './sidebar-items';
import { SseParser } from './sse-parser';
import { type TeamStreamEnd, teamStreamNext } from './stream-decision';
import type { TeamStreamState } from './stream-events';
import { openTeamStream, TEAM_STREAM_TIMING, type TeamStreamEvents, type TeamStreamTiming } from './team-stream';

const TEAM = randomUUID();
/**
 * The fixed first characters make DESK sort before LAPTOP by id, whatever the random rest is.
 */
const [DESK, LAPTOP] = ['a', 'b'].map((first) => first + randomUUID().slice(1)) as [string, string];
const AT = new Date(0).toISOString();
const OPEN = {
  read: true,
  send: true,
  live_view: 'view',
  blocked: { read: null, send: null, live_view: null },
} as const;

const channel = (account: string, more = {}) => ({
  service: 'whatsapp',
  account,
  name: account,
  unread: 2,
  team_access: OPEN,
  ...more,
});
const computer = (id: string, more = {}) => ({
  id,
  name: 'Desk',
  online: true,
  services_hidden_reason: null,
  services: [channel('wa')],
  ...more,
});
const state = (...devices: object[]) => ({ version: 1, at: AT, devices }) as unknown as TeamStreamState;

test('reads events however they are cut', () => {
  // Holds a byte order mark, a comment, all three line ends, `data:b` without its space, an
  // ignored `id`, and `data` without a colon, which counts as one empty line. `event: x` has no
  // data, so it yields nothing, and its name must not pass to the event after it.
  const text = '\uFEFF: hello\r\nevent: state\r\ndata: a\r\ndata:b\r\nid: 7\r\n\r\ndata\n\nevent: x\n\ndata: last\r\r';
  const expected = [
    { event: 'state', data: 'a\nb' },
    { event: 'message', data: '' },
    { event: 'message', data: 'last' },
  ];
  // Small sizes cut between CR and LF and inside field names; 1,000 takes the whole text in one
  // piece.
  for (const size of [1, 2, 3, 1_000]) {
    const parser = new SseParser();
    // `[^]` also matches line ends, which a dot would leave out of the pieces.
    const pieces = text.match(new RegExp(`[^]{1,${size}}`, 'g'))!;
    // The text ends in a CR, which the parser holds back because an LF could follow. The extra
    // colon settles that and so releases the last event.
    expect([...pieces, ':'].flatMap((piece) => parser.push(piece))).toEqual(expected);
  }
  // The line is short enough for the buffer, but its 11 characters and the 1 for a line end exceed
  // the data limit of 10.
  expect(() => new SseParser(10).push(`data: ${'x'.repeat(11)}\n`)).toThrow();
  // Without any line end the buffer limit has to stop it: 10,000 is more than 10 + 4,096.
  expect(() => new SseParser(10).push('x'.repeat(10_000))).toThrow();
});

const http = (status: number, code: string | null = null, retry_after_s: number | null = null) =>
  ({ kind: 'http', status, code, retry_after_s }) as const;
// The delays follow from a chance of 0.5. An ended stream waits 1,000 × 1.5 = 1,500 ms, and a calm
// bye without a time waits 0.5 × 2,000 = 1,000 ms. `Retry-After` 2 gives 2,000 × 1.5 = 3,000 ms,
// while 0 is first raised to 1,000 and gives 1,500 ms. The code `constructor` is a name that plain
// objects inherit, and it must count as unknown like any other.
test.each<[TeamStreamEnd, object]>([
  [{ kind: 'network' }, { delay_ms: 3_000 }],
  [{ kind: 'ended' }, { delay_ms: 1_500 }],
  [{ kind: 'bye', reason: 'rotate' }, { delay_ms: 1_000 }],
  [{ kind: 'bye', reason: 'rotate', retry_in_ms: 120_000 }, { delay_ms: 60_000 }],
  [{ kind: 'bye', reason: 'rotate', retry_in_ms: 0, rapid: true }, { delay_ms: 3_000 }],
  [
    { kind: 'bye', reason: 'access_revoked' },
    { action: 'wait_me', block: null },
  ],
  [http(401), { action: 'refresh_token' }],
  [http(429, null, 2), { delay_ms: 3_000 }],
  [http(503, null, 0), { delay_ms: 1_500 }],
  [http(503), { delay_ms: 3_000 }],
  [http(403, 'team_not_member'), { action: 'wait_me', block: null }],
  [http(403, 'team_mfa_required'), { action: 'wait_me', block: 'mfa_required' }],
  [http(403, 'constructor'), { action: 'wait_me', block: 'error' }],
  [http(404), { action: 'wait_me', block: 'error' }],
])('after %o', (end, expected) => {
  // Matches only the named fields, so the rows with a delay can leave out the action.
  expect(teamStreamNext(end, 2, 0.5)).toMatchObject(expected);
});

test('the sidebar shows what can be opened, and why the rest cannot', () => {
  const blockedBy = (read: string) => channel(read, { team_access: { ...OPEN, read: false, blocked: { read } } });
  const { items, unreadTotal } = teamSidebarSnapshot(
    state(
      computer(LAPTOP, { name: 'desk 10', online: false }),
      computer(DESK, {
        name: 'Desk 2',
        services: [
          channel('wa'),
          channel('wa'),
          blockedBy('pc_web'),
          blockedBy('member'),
          channel('x', { team_access: null }),
        ],
      }),
      computer(randomUUID(), { name: 'Z', services: [], services_hidden_reason: 'team_device_disabled' }),
      computer(randomUUID(), { name: 'ZZ', services_hidden_reason: 'something new' }),
    ),
  );
  // `Desk 2` comes before `desk 10` since numbers in names compare by value. The second `wa` of
  // the same computer has the same key and is left out, and so are the two channels without
  // access. Z has no channels and gets a tile of its own; ZZ has one, which shows the unknown
  // reason as `unavailable`.
  expect(items.map(({ name, status, badge, kind }) => [name, status, badge, kind])).toEqual([
    ['wa', 'available', 2, undefined],
    ['pc_web', 'pc_web_off', 0, undefined],
    ['wa', 'pc_offline', 0, undefined],
    ['Z', 'pc_team_off', 0, 'pc'],
    ['wa', 'unavailable', 0, undefined],
  ]);
  // Only the one available `wa` counts; the offline and the hidden one have a badge of 0.
  expect(unreadTotal).toBe(2);
});

/** A server that answers as the test says, and the real stream to it. */
async function follow(answer: (response: ServerResponse) => void, timing: Partial<TeamStreamTiming> = {}) {
  const server = createServer((_, response) => answer(response));
  // Port 0 lets the system choose a free one, which is read back from `server.address()` below.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Some answers never end, and closing the server alone would wait for their connections.
  onTestFinished(() => void server.close().closeAllConnections());
  // Gives the platform's `fetch` the shape that the stream reads: `header` is a function here, not
  // a `Headers` object.
  const fetchAsHost = (async (address: string, options: RequestInit) => {
    const response = await fetch(address, options);
    return { status: response.status, body: response.body, header: (name: string) => response.headers.get(name) };
  }) as unknown as Session['fetch'];
  const heard: unknown[] = [];
  // Resolves with the outcome of `end`, so a stream that never ends shows up as a test timeout.
  const end = await new Promise<unknown>((resolve) => {
    const timers = { monotonicMs: () => performance.now(), every: () => () => {}, after };
    function after(ms: number, run: () => void) {
      const timer = setTimeout(run, ms);
      return () => clearTimeout(timer);
    }
    const { port } = server.address() as AddressInfo;
    openTeamStream(
      {
        fetch: fetchAsHost,
        apiUrl: `http://127.0.0.1:${port}`,
        appVersion: '0.1.0',
        timing: { ...TEAM_STREAM_TIMING, ...timing },
        now: Date.now,
        timers,
        log,
      },
      TEAM,
      'token',
      {
        hello: () => heard.push('hello'),
        state: ({ devices }) => heard.push(devices.length),
        notice: (event) => heard.push(event),
        end: resolve,
      },
    );
  });
  return { end, heard };
}

/**
 * `at` is required by each schema, so it is filled in here; `data` comes later and could replace
 * it.
 */
const event = (name: string, data: object) => `event: ${name}\ndata: ${JSON.stringify({ at: AT, ...data })}\n\n`;
const HELLO = event('hello', { stream_id: randomUUID(), features: ['team', 'more'] });
/**
 * With `hangsUp` false the response stays open, so only the client can end the stream.
 */
const asStream =
  (text: string, hangsUp = true) =>
  (response: ServerResponse) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' });
    response.write(text);
    if (hangsUp) response.end();
  };

// In the whole stream `{ id: 1 }` is dropped from the state, which leaves 1 computer, and the
// `calls` notice is passed over. A list of 101 computers is over the limit of 100 and makes the
// state bad as a whole. The oversized event has 3,000,000 characters against 2,097,152 + 4,096 in
// the buffer. Rows that wait for silence shorten the timeout to 100 ms.
test.each<[string, (response: ServerResponse) => void, object, unknown[], Partial<TeamStreamTiming>?]>([
  [
    'a whole stream',
    asStream(
      `${HELLO}${event('state', { version: 1, devices: [computer(DESK), { id: 1 }] })}${event('notice', { kind: 'calls' })}${event('notice', { kind: 'team', event: 'removed' })}${event('bye', { reason: 'rotate', retry_in_ms: 5 })}`,
    ),
    { kind: 'bye', reason: 'rotate', retry_in_ms: 5 },
    ['hello', 1, 'removed'],
  ],
  ['no hello', asStream(event('state', { version: 1, devices: [] })), { kind: 'network' }, []],
  ['a cut after the hello', asStream(HELLO), { kind: 'ended' }, ['hello']],
  ['silence after the hello', asStream(HELLO, false), { kind: 'network' }, ['hello'], { idleTimeoutMs: 100 }],
  ['nothing at all', () => {}, { kind: 'network' }, [], { helloTimeoutMs: 100 }],
  [
    'three bad states',
    asStream(HELLO + event('state', { version: 1, devices: Array(101).fill({}) }).repeat(3), false),
    { kind: 'network' },
    ['hello'],
  ],
  ['an oversized event', asStream(`${HELLO}data: ${'x'.repeat(3_000_000)}`, false), { kind: 'network' }, ['hello']],
  ['another kind of answer', (response) => response.end('{}'), { kind: 'network' }, []],
  [
    'a refusal',
    (response) => response.writeHead(403, { 'Retry-After': '7' }).end('{"error":{"code":"team_disabled"}}'),
    { kind: 'http', status: 403, code: 'team_disabled', retry_after_s: 7 },
    [],
  ],
])('%s', async (_, answer, end, heard, timing) => {
  expect(await follow(answer, timing)).toMatchObject({ end, heard });
});

function setup() {
  const timers = createManualTimers(1_800_000_000_000);
  const streams: Array<TeamStreamEvents & { token: string; isClosed: boolean }> = [];
  let currentToken = 'first';
  const refreshMe = vi.fn();
  const onRevoked = vi.fn();
  const teams = createMemberTeams({
    // Each opened stream is kept, so a test can count them, see which token they got, and speak
    // through an old one.
    open(_team, token, events) {
      const stream = { ...events, token, isClosed: false };
      streams.push(stream);
      return {
        close() {
          stream.isClosed = true;
          // Closing answers with `end` at once and marked as aborted, as the real stream does.
          events.end({ kind: 'ended' }, { aborted: true, gotHello: true });
        },
      };
    },
    token: async () => currentToken,
    async refreshToken() {
      // Takes a real turn of the event loop, which leaves time for account data to arrive during
      // the renewal.
      await new Promise(setImmediate);
      currentToken = 'renewed';
    },
    refreshMe,
    onChange() {},
    onRevoked,
    now: timers.monotonicMs,
    random: () => 0,
    timers,
    log,
  });
  const membership = { team_id: TEAM, name: 'Toko', owner_name: 'Sari', role: 'agent', joined_at: '' } as const;
  async function belong(status: TeamMembership['status'] | null = 'active', updateRequired = false) {
    // A null status passes null on, which means that no account data is there and each team goes.
    teams.setMemberships(status && [{ ...membership, status }], { updateRequired });
    // Moves the clock by nothing, but lets the awaited token and timers that are already due run.
    await timers.advanceAsync(0);
  }
  const view = () => teams.team(TEAM);
  const end = (outcome: Parameters<TeamStreamEvents['end']>[0]) =>
    streams.at(-1)!.end(outcome, { aborted: false, gotHello: true });
  function goLive() {
    streams.at(-1)!.hello();
    streams.at(-1)!.state(state(computer(DESK)));
  }
  return { teams, streams, timers, refreshMe, onRevoked, belong, view, end, goLive };
}

test('a lost stream keeps its items for a minute, and a late word of an old one changes nothing', async () => {
  const { streams, timers, belong, view, end, goLive } = setup();
  await belong();
  goLive();
  end({ kind: 'network' });
  expect([view()?.stream, view()?.items.length]).toEqual(['reconnecting', 1]);
  // The first stream has been replaced by now; what it still says must neither open a third one
  // nor empty the items.
  const [old] = streams;
  await timers.advanceAsync(2_000);
  expect(streams).toHaveLength(2);
  old!.end({ kind: 'network' }, { aborted: false, gotHello: true });
  old!.state(state());
  await timers.advanceAsync(30_000);
  expect([streams.length, view()?.items.length]).toEqual([2, 1]);
  // 2,000 + 30,000 + 28,000 ms make the full minute since the loss.
  await timers.advanceAsync(28_000);
  expect(view()?.items).toEqual([]);
});

test('a refused token is renewed before the next try, also when account data comes meanwhile', async () => {
  const { streams, timers, belong, end } = setup();
  await belong();
  end(http(401));
  // Arrives while the renewal is still running; it must not open a stream with the refused token.
  await belong();
  await timers.advanceAsync(1_000);
  expect(streams.map(({ token }) => token)).toEqual(['first', 'renewed']);
});

test('a refusal holds until later account data lists the team as active', async () => {
  const { teams, streams, timers, refreshMe, onRevoked, belong, view, end, goLive } = setup();
  await belong();
  goLive();
  end(http(403, 'team_mfa_required'));
  expect([view()?.blocked, view()?.items, onRevoked.mock.lastCall]).toEqual([
    'mfa_required',
    [],
    [TEAM, 'Toko', 'blocked'],
  ]);
  // The count below starts here, without the calls made up to the refusal.
  refreshMe.mockClear();
  // The first account data after the refusal does not lift the block, though it lists the team as
  // active. The next one, fifteen minutes later, does.
  await belong();
  await timers.advanceAsync(15 * 60_000);
  expect([view()?.blocked, refreshMe.mock.calls.length, streams.length]).toEqual(['mfa_required', 1, 1]);
  await belong();
  await timers.advanceAsync(5_000);
  expect([view()?.blocked, streams.length]).toEqual([null, 2]);
  end(http(404));
  // After this call a single delivery of account data is enough, unlike above.
  teams.reconnectNow(); // the person does not have to ask twice
  await belong();
  await timers.advanceAsync(5_000);
  expect([view()?.blocked, streams.length]).toEqual([null, 3]);
  // The third stream is open at this point, and the suspension has to close it.
  await belong('suspended');
  expect([view()?.stream, streams[2]?.isClosed]).toEqual(['blocked', true]);
  await belong('active', true);
  expect(view()?.blocked).toBe('update_required');
  await belong(null);
  expect([view(), onRevoked.mock.lastCall?.[2]]).toEqual([null, 'gone']);
});

test('somebody who was removed waits for the account, but not for ever', async () => {
  const { streams, timers, refreshMe, onRevoked, belong, view, goLive } = setup();
  await belong();
  goLive();
  streams[0]!.notice('removed');
  expect([view()?.items, onRevoked.mock.lastCall?.[2], refreshMe.mock.calls.length]).toEqual([[], 'removed', 1]);
  await timers.advanceAsync(29_000);
  expect(streams).toHaveLength(1);
  // 32 seconds have passed without new account data, and a new stream is tried all the same.
  await timers.advanceAsync(3_000);
  expect(streams).toHaveLength(2);
});
