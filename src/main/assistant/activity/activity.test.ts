import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import { ACTIVITY_MAX, createActivityStore } from './activity-store';
import { summarizeCommand } from './summary';

test.each([
  ['+62 812-0000-1234', '+62 812-••••-234'],
  ['6281200001234', '+62 812-••••-234'],
  ['0812 0000 1234', '081-••••-234'],
  ['0812/0000/1234', '081-••••-234'],
  ['00351 912 345 678', '+351 912-••••-678'],
  ['+12345', '+1 ••••45'],
  ['1234', '1234'],
  ['+62\u00A0812\u20110000\u20111234', '+62 812-••••-234'],
  ['٠٨١٢\u200E٠٠٠٠١٢٣٤', '081-••••-234'],
  ['Sari ۰۸۱۲ ۰۰۰۰ ۱۲۳۴', 'Sari 081-••••-234'],
  ['Zoda\n0812 0000 1234', 'Zoda 081-••••-234'],
  ['081200001234 081200005678', '081-••••-678'],
  ['😀'.repeat(60), '😀'.repeat(48)],
])('a message to %j is shown as one to %j', (to, shown) => {
  const command = { type: 'message.send', service: null, account: 'a', payload: { to, text: 'secret' } };
  const service = { type: 'whatsapp', name: 'Toko 0812 9999 0000' };
  expect(summarizeCommand(command, service, 'en')).toBe(`Send Toko 081-••••-000 message to ${shown}`);
});

const entry = (commandId: string, changes: object = {}): ActivityEntry => ({
  commandId,
  type: 'service.list',
  serviceId: null,
  serviceType: null,
  summary: 'List services',
  status: 'succeeded',
  errorCode: null,
  receivedAt: '2030-01-01T00:00:00Z',
  finishedAt: null,
  ...changes,
});

function setup(entries: unknown[]) {
  const folder = mkdtempSync(join(tmpdir(), 'hv-activity-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'activity.json');
  writeFileSync(path, JSON.stringify({ v: 1, entries }));
  return () => createActivityStore({ path, timers: createManualTimers(), log: nullLogger });
}

test('a bad entry of the file costs only itself, and a bad origin only the origin', () => {
  const open = setup([entry('1', { status: 'lost' }), entry('2', { origin: 'mars', text: 'secret' }), 7, entry('3')]);
  expect(open().list()).toEqual([entry('2'), entry('3')]);
});

test('a wipe leaves nothing on the disk, or fails', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'hv-activity-')), 'activity.json');
  onTestFinished(() => rmSync(dirname(path), { recursive: true }));
  const open = () => createActivityStore({ path, timers: createManualTimers(), log: nullLogger });
  writeFileSync(path, '{"v":1,"entries":[{"summary":"to Sari"');
  const store = open(); // sets the damaged file aside
  store.add(entry('1', { status: 'running' }));
  expect(readdirSync(dirname(path))).toHaveLength(2);
  store.erase();
  expect([store.list(), readdirSync(dirname(path))]).toEqual([[], []]);

  mkdirSync(path); // no file can be deleted in its place
  expect(store.erase).toThrow(/activity\.json/);
});

test('the oldest entry gives way and does not come back; what is under way is on the disk at once', () => {
  const open = setup(Array.from({ length: ACTIVITY_MAX }, (_, index) => entry(String(index + 1))));
  const store = open();
  const heard: string[] = [];
  store.onEntry(({ commandId }) => heard.push(commandId));
  store.add(entry('new', { status: 'running' }));
  store.update(String(ACTIVITY_MAX), { status: 'failed' });
  store.update('2', { status: 'failed' });
  expect(heard).toEqual(['new', '2']);
  expect(
    store
      .list()
      .map(({ commandId }) => commandId)
      .slice(0, 3),
  ).toEqual(['new', '1', '2']);
  expect([store.list().length, open().get('new')?.status]).toEqual([ACTIVITY_MAX, 'running']);
});
