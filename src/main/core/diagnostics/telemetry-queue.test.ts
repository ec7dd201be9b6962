/*
 * Runs the queue against real files in temporary folders, with timers that are moved by hand. Each
 * test gets its own queue and file from `setup` and passes the time in as a number, so days go by
 * without waiting. Together they cover the limits, removal by object identity, the daily count
 * across `clear` and `reset`, and the repair of a damaged file.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import { type DesktopTelemetryEvent, toTelemetryEvent } from '../../../shared/app/telemetry-contract';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { TelemetryQueue } from './telemetry-queue';

const NOON = Date.UTC(2030, 0, 1, 12);
const DAY_MS = 24 * 60 * 60_000;
const folders: string[] = [];
afterEach(() => {
  // `splice(0)` empties the list while handing it over. A folder left in it would be removed
  // twice, and `rmSync` throws on a missing one without `force`.
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

/**
 * Builds a new object on each call, with equal content for equal arguments. The duration serves as
 * a mark to tell events apart.
 */
const eventAt = (timeMs: number, durationMs = 6_000): DesktopTelemetryEvent =>
  toTelemetryEvent(
    { kind: 'main_hang', duration_ms: durationMs },
    {
      at: new Date(timeMs).toISOString(),
      session_id: '0f8fad5b-d9cb-469f-a165-70867728950e',
      app_version: '1.2.3',
      platform: 'linux',
      arch: 'x64',
      os_version: '6.1',
      channel: 'latest',
    },
  )!;

function setup(stored?: object) {
  const folder = mkdtempSync(join(tmpdir(), 'telemetry-'));
  folders.push(folder);
  const path = join(folder, 'telemetry-queue.json');
  if (stored) writeFileSync(path, JSON.stringify(stored));
  const queue = new TelemetryQueue({ path, timers: createManualTimers() });
  return {
    folder,
    path,
    queue,
    read: () => JSON.parse(readFileSync(path, 'utf8')),
    /** How many of them were taken in. */
    addMany(count: number, timeMs: number) {
      const events = Array.from({ length: count }, (_, index) => eventAt(timeMs, index));
      return events.filter((event) => queue.add(event, timeMs)).length;
    },
  };
}

// The third day's 10 events push out the first day's durations 0 to 9, so 10 is now the oldest.
// Eight days after the start, the first day's other 90 are too old: 200 - 90 = 110. The second
// day's are exactly at the limit and stay.
test('takes in 100 events a day and keeps the newest 200 of the last week', () => {
  const { queue, addMany } = setup();
  assert.deepEqual([addMany(101, NOON), addMany(101, NOON + DAY_MS)], [100, 100]);
  assert.equal(addMany(10, NOON + 2 * DAY_MS), 10);
  assert.equal(queue.size, 200);
  assert.deepEqual(queue.peek(1)[0], eventAt(NOON, 10));
  queue.dropOld(NOON + 8 * DAY_MS);
  assert.equal(queue.size, 110);
});

// All four events are equal in content. Comparing by content would remove them all, comparing by
// object leaves two.
test('removes what was sent, and not what only looks the same', () => {
  const { queue } = setup();
  for (let count = 0; count < 3; count++) queue.add(eventAt(NOON), NOON);
  const sent = queue.peek(2);
  queue.add(eventAt(NOON), NOON);
  queue.remove(sent);
  assert.equal(queue.size, 2);
});

test('switching off and on gives no new quota; a wipe leaves no file', async () => {
  const { path, queue, addMany, read } = setup();
  addMany(100, NOON);
  queue.pauseUntil(NOON);
  queue.clear();
  assert.deepEqual([queue.size, queue.notBefore, addMany(1, NOON)], [0, null, 0]);
  // Writes are delayed and these timers stand still, so nothing can be read from the file before
  // this.
  queue.flush();
  assert.equal(read().dayCount, 100);
  queue.reset();
  assert.ok(!existsSync(path));
  assert.equal(addMany(1, NOON), 1);
});

test('saves the good events of a damaged file', () => {
  const good = eventAt(NOON);
  // The extra `user` key spoils the second event. The unreadable count is taken as a full day, and
  // `NOON` falls on that same day, so the next event is refused. The pause is dropped in the
  // repair.
  const damaged = { v: 1, events: [good, { ...good, user: 'me' }], day: '2030-01-01', dayCount: 'x', notBefore: 5 };
  const { folder, queue, addMany } = setup(damaged);
  assert.deepEqual([queue.peek(5), queue.notBefore], [[good], null]);
  assert.equal(addMany(1, NOON), 0); // nobody knows how many there were today
  assert.equal(readdirSync(folder).filter((name) => name.includes('.corrupt-')).length, 1);
});
