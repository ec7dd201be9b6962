import { expect, test } from 'vitest';
import { applyInboxFrame, type InboxCopy } from '../../../../local-server/hub/inbox-copy';
import type { InboxRow, InboxSink } from '../../../../shared/assistant/inbox-observation';
import { type InboxDesktopReason, type InboxFrame, inboxFrameProblems } from '../../../../shared/online/hub-frames';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createChance } from '../../../../testing/practice-pages/model/setup';
import { uuidv7 } from '../../../base/ids/uuidv7';
import { nullLogger } from '../../../base/logging/logger';
import { parseInboxAckFrame, parseInboxWatchFrame } from './inbox-frames';
import { type InboxWatchDeps, InboxWatchManager } from './inbox-watch';

const HUB_START = Date.parse('2026-03-01T10:00:00Z');
const SEEN = { state: 'ok', reason: null, unread: 1, unreadUnit: 'chats', complete: true, at: 0 } as const;

const row = (name: string | number, preview = 'hello'): InboxRow => {
  const id = `row-0000-${name}`;
  return { id, chat: `Chat ${name}`, unread: 1, preview, time: null, mine: false, muted: false };
};
const hugeRow = (name: number, sign: string) => ({ ...row(name, sign.repeat(280)), chat: sign.repeat(256) });

function setup(more: Partial<InboxWatchDeps> = {}) {
  const timers = createManualTimers();
  const world = { gate: null as InboxDesktopReason | null, canStart: true, isLinkUp: true, snapshotsAsked: 0 };
  const sinks = new Map<string, InboxSink>();
  const frames: Array<InboxFrame & { sentAt: number }> = [];
  const hubNow = () => HUB_START + timers.monotonicMs();
  let copy: InboxCopy | null = null;
  const manager = new InboxWatchManager({
    log: nullLogger,
    send(frame) {
      if (!world.isLinkUp) return false;
      expect(inboxFrameProblems(frame)).toEqual([]);
      copy = applyInboxFrame(copy, frame);
      return frames.push({ ...frame, sentAt: timers.monotonicMs() }) > 0;
    },
    observer: () => ({
      supports: (account) => account !== 'mail',
      start(account, sink) {
        if (!world.canStart) throw new Error('broken');
        sinks.set(account, sink);
        return { requestSnapshot: () => world.snapshotsAsked++, recheck() {}, stop: () => sinks.delete(account) };
      },
    }),
    gate: () => world.gate,
    known: (account) => account !== 'stranger',
    timers,
    hubNow,
    toHub: (localMs) => HUB_START + localMs,
    newEpoch: () => uuidv7(0),
    ...more,
  });
  manager.connected(true);

  function watch(accounts = ['shop'], { forMs = 120_000, snapshot = false } = {}) {
    const until = new Date(hubNow() + forMs).toISOString();
    const entries = accounts.map((account) => ({ account, snapshot }));
    manager.handleWatch(parseInboxWatchFrame({ v: 1, type: 'inbox_watch', watch: entries, until })!);
  }
  function see(chats: InboxRow[], thenMs = 1_000, account = 'shop') {
    sinks.get(account)!({ kind: 'snapshot', ...SEEN, chats });
    timers.advance(thenMs);
  }
  function ack(status: string, fields = {}) {
    manager.handleAck(parseInboxAckFrame({ v: 1, type: 'inbox_ack', account: 'shop', status, ...fields })!);
  }
  const story = () => frames.map(({ seq, kind, reason, sentAt }) => `${seq} ${reason ?? kind} at ${sentAt}`);
  return { manager, timers, world, sinks, frames, watch, see, ack, story, copy: () => copy! };
}

test("the hub's copy follows through changes, moves and refused frames", () => {
  const { world, frames, watch, see, copy } = setup();
  const chance = createChance(7);
  const pick = (count: number) => Math.floor(chance() * count);
  let rows: InboxRow[] = [];
  for (let turn = 0; turn < 400; turn++) {
    watch();
    const changed = row(pick(70), `text ${turn}`);
    rows = rows.filter(({ id }) => id !== changed.id && chance() > 0.02);
    rows = rows.toSpliced(pick(rows.length + 1), 0, changed).slice(0, 50);
    world.isLinkUp = chance() > 0.1;
    see(rows, 250);
    if (world.isLinkUp) expect(copy().chats).toEqual(rows);
  }
  expect(frames.filter(({ kind }) => kind === 'snapshot')).toHaveLength(1);
});

test('lets changes travel together, names no order that the hub can work out, and says nothing twice', () => {
  const { sinks, world, timers, frames, watch, see, story } = setup();
  const delta = { kind: 'delta', ...SEEN, removed: [], order: null } as const;
  watch();
  sinks.get('shop')!({ ...delta, chats: [row('x')] });
  expect(world.snapshotsAsked).toBe(1);
  see([row('a'), row('b'), { ...row('c'), id: 'short' }]);
  see([row('a', 'new'), row('b')], 50);
  sinks.get('shop')!({ ...delta, chats: [row('c')], removed: [row('b').id] });
  timers.advance(950);
  see([row('a', 'new'), row('c')]);
  expect(story()).toEqual(['1 snapshot at 0', '2 delta at 1120']);
  expect(frames[1]).toMatchObject({ chats: [row('a', 'new'), row('c')], removed: [row('b').id], order: null });
});

test('a closed gate takes all content away, even during a pause, and what follows is a new epoch', () => {
  const { manager, timers, world, sinks, frames, watch, see, ack, story } = setup();
  watch();
  see([row('a')]);
  ack('rate_limited', { retry_after_ms: 20_000 });
  see([row('a', 'secret')]);
  world.gate = 'permission';
  manager.recheck();
  timers.advance(1_000);
  expect(sinks.size).toBe(0);
  world.gate = null;
  manager.recheck();
  see([row('b')], 10_000);
  // Nobody tells of this one: the gate is asked again just before a frame leaves.
  see([row('b', 'secret')], 10);
  world.gate = 'reads_disabled';
  timers.advance(1_000);

  expect(story()).toEqual([
    '1 snapshot at 0',
    '2 permission at 2000',
    '1 snapshot at 11000',
    '2 reads_disabled at 13120',
  ]);
  expect(frames[2]!.epoch).not.toBe(frames[1]!.epoch);
  expect(JSON.stringify(frames)).not.toContain('secret');
});

test("answers the hub's objections, unless they are of the past", () => {
  const { manager, timers, frames, watch, see, ack, story } = setup();
  watch();
  see([row('a')]);
  ack('resync');
  timers.advance(4_000);
  ack('resync', { seq: 1 });
  ack('no_watch', { epoch: uuidv7(1) });
  ack('invalid');
  timers.advance(1_000);
  watch(['shop'], { snapshot: true });
  timers.advance(120_000);
  expect(story()).toEqual(['1 snapshot at 0', '2 snapshot at 2000', '3 snapshot at 6000', '4 snapshot at 126000']);
  ack('no_watch', { epoch: frames[0]!.epoch });
  expect(manager.stats().watching).toEqual([]);
});

test('watches only what a running lease of this link names', () => {
  const { manager, timers, sinks, watch, story } = setup();
  watch(['a', 'a', 'stranger', 'mail', ...'bcdefgh']);
  expect(manager.stats()).toMatchObject({ observing: [...'abcdef'], gated: { mail: 'unsupported' } });
  watch(['a'], { forMs: 600_000 });
  timers.advance(129_999);
  expect([...sinks.keys()]).toEqual(['a']);
  timers.advance(1);
  const ends = [() => {}, () => watch(['a'], { forMs: -5_000 }), () => watch([]), () => manager.connected(true)];
  for (const end of [...ends, () => manager.disconnected(), () => {}]) {
    end();
    expect([sinks.size, timers.pending()]).toEqual([0, 0]);
    watch(['a']);
  }
  expect(story()).toEqual([]);
});

test('tries an observer that did not start again after a minute', () => {
  const { manager, timers, world, sinks, watch, story } = setup();
  world.canStart = false;
  watch();
  world.canStart = true;
  for (const observers of [0, 1]) {
    timers.advance(31_000);
    manager.recheck();
    expect(sinks.size).toBe(observers);
  }
  expect(story()).toEqual(['1 error at 0']);
});

test('all services together send at most ten frames a second', () => {
  const { timers, frames, watch, see } = setup();
  watch([...'abcdefgh']);
  for (let turn = 0; turn < 400; turn++) see([row(turn)], 10, 'abcdefgh'[turn % 8]);
  timers.advance(2_000);
  expect(frames.length).toBeGreaterThan(35);
  for (const [index, { sentAt }] of frames.slice(10).entries()) {
    expect(sentAt - frames[index]!.sentAt).toBeGreaterThanOrEqual(1_000);
  }
});

test('rows that do not fit are left out of a snapshot, and follow after a delta', () => {
  const { frames, watch, see, copy } = setup();
  const list = (sign: string) => Array.from({ length: 50 }, (_, index) => hugeRow(index, sign));
  watch();
  see(list('😀'));
  expect(copy()).toMatchObject({ complete: false, chats: list('😀').slice(0, 28) });
  see(list('🙃'));
  expect(frames.map(({ complete }) => complete)).toEqual([false, false, true]);
  expect(copy().chats).toEqual(list('🙃'));
});

test('begins a new epoch when its numbers run out', () => {
  const { frames, watch, see } = setup({ limits: { seqMax: 2 } });
  watch();
  for (const name of 'ab') see([row(name)]);
  expect(frames.map(({ seq, kind }) => `${seq} ${kind}`)).toEqual(['1 snapshot', '2 delta', '1 snapshot']);
  expect(frames[2]!.epoch).not.toBe(frames[0]!.epoch);
});

test("reads the hub's frames leniently, but not blindly", () => {
  const ack = (fields: object) => parseInboxAckFrame({ v: 1, type: 'inbox_ack', account: 'shop', ...fields });
  const pauses = [50, 20_000, '5', undefined].map((retry_after_ms) => ack({ status: 'rate_limited', retry_after_ms }));
  expect(pauses.map((one) => one?.retry_after_ms)).toEqual([100, 10_000, 1_000, 1_000]);
  expect(ack({ status: 'resync', epoch: 'X', seq: 0.5 })).toMatchObject({ epoch: null, seq: null });
  expect(ack({ status: 'fine' })).toBeNull();

  const watch = (until: string) =>
    parseInboxWatchFrame({ v: 1, type: 'inbox_watch', watch: [7, { account: 'a', snapshot: true }], until });
  expect(watch('2026-03-01T10:00:00+07:00')?.watch).toEqual([{ account: 'a', snapshot: true }]);
  expect(watch('1.5')).toBeNull();
});
