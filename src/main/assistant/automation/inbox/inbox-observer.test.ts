import { expect, test } from 'vitest';
import type { Page } from '../../../../host/api';
import type { InboxObservation } from '../../../../shared/assistant/inbox-observation';
import type { ChatListReading, ChatListRequest } from '../../../../shared/assistant/page-operations';
import { createEvent } from '../../../../shared/base/event';
import type { InboxDesktopReason } from '../../../../shared/online/hub-frames';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../../base/logging/logger';
import { createInboxObserver } from './inbox-observer';
import { summarizeTelegram, summarizeWhatsApp } from './unread-summary';

const row = (chat: string, unread = 1, muted = false) => ({
  chat,
  unread,
  preview: null,
  time: null,
  mine: false,
  muted,
});
const READING: ChatListReading = {
  ...{ login: 'logged_in', searching: false, title: '(1) WhatsApp', folderUnread: null, rows: [row('a')], rowsSeen: 1 },
  ...{ gen: 0, at: 0, mono: 100, doc: 'first', listShown: true, painted: true, scroll: null, idx: {} },
  clock: { tzOffsetMin: 0, dateHint: null, langHint: null },
};

/** Its page answers every call at once, like one that cannot watch its list. */
function setup() {
  const timers = createManualTimers();
  const world = {
    service: { type: 'whatsapp', enabled: true },
    state: { status: 'ready' } as Partial<ServiceRuntimeState>,
    reading: {} as Partial<ChatListReading>,
    gate: null as InboxDesktopReason | null,
    readsAllowed: true,
    isCrashed: false,
    holds: 0,
    duringCall: () => {},
  };
  const calls: Array<ChatListRequest & { op: string; token?: string }> = [];
  const told: InboxObservation[] = [];
  const health: boolean[] = [];
  const notified = createEvent<{ serviceId: string }>(expect.unreachable as () => void);
  function answer(request: (typeof calls)[number]) {
    calls.push(request);
    world.duringCall();
    return { ...READING, ...world.reading };
  }
  const runIsolated = async (_world: number, script: string) => new Function('answer', `return ${script}`)(answer);
  const fn = '(request) => answer(request)';

  const observer = createInboxObserver({
    pages: new Map([['whatsapp', async () => ({ fn, sel: { version: '1' }, summarize: summarizeWhatsApp })]]),
    registry: { get: () => world.service },
    runtime: { get: () => world.state as ServiceRuntimeState, onChange: () => () => {} },
    views: {
      pageOf: () => ({ isCrashed: world.isCrashed, mainFrame: { runIsolated } }) as unknown as Page,
      holdAwake() {
        world.holds++;
        return () => world.holds--;
      },
    },
    notifications: { onNotification: notified.on },
    sendGuard: () => ({ readsAllowed: () => world.readsAllowed, recordAutomation: (_id, { ok }) => health.push(ok) }),
    now: timers.monotonicMs,
    timers,
    log: nullLogger,
  });
  const handle = observer.start('shop', (observation) => told.push(observation), { gate: () => world.gate });
  const change = (changes: Partial<typeof world>, thenMs = 2_000) => {
    Object.assign(world, changes);
    return timers.advanceAsync(thenMs);
  };
  const story = () => told.map(({ kind, reason }) => reason ?? kind);
  return { timers, world, calls, health, notified, handle, change, story };
}

test.each<[InboxDesktopReason, Partial<ReturnType<typeof setup>['world']>]>([
  ['permission', { service: { type: 'whatsapp', enabled: false } }],
  ['permission', { gate: 'permission' }],
  ['unsupported', { service: { type: 'whatsapp-business', enabled: true } }],
  ['reads_disabled', { readsAllowed: false }],
  ['transfer', { state: { status: 'ready', transfer: { key: 'k', direction: 'outgoing', mode: 'move' } } }],
  ['off_host', { state: { status: 'ready', offHost: 'example.org' } }],
  ['hibernated', { isCrashed: true }],
  ['loading', { isCrashed: true, state: { status: 'loading' } }],
  ['not_logged_in', { state: { status: 'ready', loggedIn: false } }],
])('says "%s" once and leaves the page alone', async (reason, facts) => {
  const { calls, change, story } = setup();
  await change(facts, 10_000);
  expect([story(), calls]).toEqual([[reason], []]);
});

test('drops a reading when the gate closed while the page was asked', async () => {
  const { world, change, story } = setup();
  await change({ duringCall: () => void Object.assign(world, { gate: 'permission' }) });
  await change({ duringCall() {}, gate: null });
  expect(story()).toEqual(['permission', 'snapshot']);
});

test('believes neither search results nor an overtaken reading, but any reading of a new document', async () => {
  const { change, story } = setup();
  const rows = [row('b')];
  await change({});
  await change({ reading: { rows, searching: true } });
  await change({ reading: { rows, mono: 99 } });
  expect(story()).toEqual(['snapshot']);
  await change({ reading: { rows, mono: 1, doc: 'second' } });
  await change({ reading: { login: 'logged_out' } });
  await change({ reading: { rows: [], rowsSeen: 0, listShown: false } });
  await change({ reading: {} });
  expect(story()).toEqual(['snapshot', 'delta', 'not_logged_in', 'loading', 'snapshot']);
});

test.each<[string, object]>([
  ['answers nonsense', { rows: 'none' }],
  ['has rows that cannot be read', { rows: [] }],
  ['counts unread chats but shows no rows', { rows: [], rowsSeen: 0 }],
])('a page that %s is reported as broken every five minutes, until it recovers', async (_name, reading) => {
  const { health, change, story } = setup();
  await change({ reading }, 300);
  expect(story()).toEqual([]);
  await change({}, 290_000);
  expect(health).toEqual([false]);
  await change({}, 20_000);
  await change({ reading: {} });
  expect([story(), health]).toEqual([
    ['error', 'snapshot'],
    [false, false, true],
  ]);
});

test('slows down while nothing happens, looks at once after a notification, and leaves nothing behind', async () => {
  const { timers, world, calls, notified, handle, change, story } = setup();
  await change({}, 20_000);
  expect([calls.at(-1)?.wait?.ms, world.holds]).toEqual([1_500, 1]);
  expect(calls.length).toBeLessThan(36);
  notified.emit({ serviceId: 'shop' });
  await change({ reading: { rows: [row('b')] } }, 0);
  expect([story(), calls.at(-1)?.wait?.ms]).toEqual([['snapshot', 'delta'], 400]);

  const { token } = calls.at(-1)!.wait!;
  await change({ reading: {}, duringCall: handle.stop });
  notified.emit({ serviceId: 'shop' });
  await change({});
  expect(calls.at(-1)).toMatchObject({ op: 'chatListStop', token });
  expect([story().length, world.holds, timers.pending()]).toEqual([2, 0, 0]);
});

test('reads a quiet list only now and then, and one that is not known at once', async () => {
  const { calls, change, story } = setup();
  const known = () => calls.splice(0).flatMap(({ wait }) => wait?.isKnown ?? []);
  await change({ reading: { searching: true } });
  expect(known()).not.toContain(true);
  await change({ reading: {} });
  known();
  const unchanged = { unchanged: true } as object;
  await change({ reading: unchanged }, 9_000);
  expect(known()).not.toContain(false);
  await change({}, 9_000);
  expect(known().at(-1)).toBe(false);
  await change({ gate: 'permission' });
  await change({ gate: null, reading: {} });
  expect([known()[0], story()]).toEqual([false, ['snapshot', 'permission', 'snapshot']]);
});

test('sums up what is unread', () => {
  const rows = [row('a', 2), row('b', 3, true), row('c', 0)];
  const whatsapp = (title: string) => summarizeWhatsApp({ title, rows, folderUnread: null }, { type: 'whatsapp' });
  const telegram = (title: string, folderUnread: number | null) => summarizeTelegram({ title, rows, folderUnread });
  const cases = [
    [whatsapp('(2) WhatsApp'), 2, 'chats', true],
    [whatsapp('(12.345.678) WhatsApp'), 1_000_000, 'chats', false],
    [whatsapp('WhatsApp'), 0, 'chats', true],
    [telegram('Telegram', 5), 5, 'chats', false],
    [telegram('Telegram', null), 2, 'messages', true],
    [telegram('(9) Telegram', null), 9, 'unknown', false],
  ] as const;
  for (const [summary, unread, unit, complete] of cases) expect(summary).toEqual({ unread, unit, complete });
});
