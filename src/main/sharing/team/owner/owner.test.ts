import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { nullLogger as log } from '../../../base/logging/logger';
import { createMemberPins } from './member-pins';
import { createTeamOwnerStore } from './owner-store';

const [BUDI, SARI] = [randomUUID(), randomUUID()];
const PIN = '482916';
const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

function setup(file?: unknown) {
  const folder = mkdtempSync(join(tmpdir(), 'team-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'team.json');
  if (file !== undefined) writeFileSync(path, typeof file === 'string' ? file : JSON.stringify(file));
  const clock = { now: 1_800_000_000_000 };
  const now = () => clock.now;
  const onChange = vi.fn();
  /** As the next start would find it. */
  function open() {
    const store = createTeamOwnerStore({ path, now, log, scryptParams: { N: 2 ** 14, r: 1, p: 1 } });
    return { store, pins: createMemberPins({ store, now, onChange }) };
  }
  return { ...open(), open, path, folder, clock, onChange };
}
const always = () => true;

test('a new computer has team access on; damage turns it off and keeps what is whole', async () => {
  expect(setup().store.enabled()).toBe(true);

  const { store, open, folder } = setup('{ not json');
  expect([store.problem(), store.enabled(), open().store.enabled()]).toEqual(['corrupt', false, false]);
  expect(readdirSync(folder).some((name) => name.startsWith('team.json.corrupt-'))).toBe(true);

  const whole = setup();
  await whole.pins.set(BUDI, PIN, always);
  await whole.pins.set(SARI, PIN, always);
  const file = JSON.parse(readFileSync(whole.path, 'utf8'));
  file.members[SARI].pin.extra = 1;
  const salvaged = setup({ ...file, enabled: 'yes' }).store;
  expect([salvaged.problem(), salvaged.enabled(), salvaged.pinnedIds()]).toEqual(['repaired', false, [BUDI]]);
});

test('a file that cannot be read closes every door', async () => {
  const { folder } = setup();
  const path = join(folder, 'blocked', 'team.json');
  mkdirSync(path, { recursive: true }); // a folder in the file's place
  const store = createTeamOwnerStore({ path, now: Date.now, log });
  const pins = createMemberPins({ store, now: Date.now, onChange() {} });
  expect([store.problem(), store.enabled(), store.pinnedIds()]).toEqual(['unreadable', false, []]);
  expect(await pins.check(BUDI, PIN)).toMatchObject({ ok: false, reason: 'unavailable' });
});

test('wrong PINs delay, lock and at last remove that PIN alone, also across a kill', async () => {
  const { pins, open, clock, onChange } = setup();
  await pins.set(BUDI, PIN, always);
  await pins.set(SARI, PIN, always);
  const guess = async () => {
    clock.now += 1_000;
    const answer = await open().pins.check(BUDI, '909091');
    return answer.ok ? 'right' : [answer.reason, answer.attemptsLeft, answer.delayMs];
  };
  // Side by side, they are counted all the same.
  const first = await Promise.all([1, 2].map(() => pins.check(BUDI, '909091')));
  expect(first).toMatchObject([{ attemptsLeft: 4 }, { attemptsLeft: 3 }]);
  expect([await guess(), await guess()]).toEqual([
    ['wrong', 2, 4_000],
    ['wrong', 1, 8_000],
  ]);
  expect(onChange).toHaveBeenCalledTimes(2);
  expect([await guess(), await guess()]).toEqual([
    ['locked', 0, 8_000],
    ['locked', 0, 0],
  ]);
  const { pins: locked } = open();
  expect([locked.pinState(BUDI), locked.pinState(SARI), locked.activeLocks()]).toMatchObject([
    'locked',
    'set',
    [{ id: BUDI }],
  ]);
  expect(await locked.check(BUDI, PIN)).toMatchObject({ reason: 'locked' });

  clock.now += 15 * MINUTE_MS;
  for (const left of [4, 3, 2, 1]) expect((await guess()).slice(0, 2)).toEqual(['wrong', left]);
  expect((await guess()).slice(0, 2)).toEqual(['wiped', 0]);
  expect([open().pins.pinState(BUDI), open().pins.pinState(SARI)]).toEqual(['not_set', 'set']);
});

test('a right PIN forgets the wrong ones, and so does a day', async () => {
  const { pins, clock } = setup();
  await pins.set(BUDI, PIN, always);
  for (let guess = 0; guess < 3; guess++) await pins.check(BUDI, '909091');
  expect(await pins.check(BUDI, PIN)).toEqual({ ok: true });
  expect(pins.snapshot(BUDI).attemptsLeft).toBe(5);
  await pins.check(BUDI, '909091');
  clock.now += DAY_MS;
  expect(pins.snapshot(BUDI).attemptsLeft).toBe(5);
});

test('a PIN that is taken away while one is hashed admits nobody and does not come back', async () => {
  const { pins, store } = setup();
  const setting = pins.set(BUDI, PIN, always);
  pins.clear(BUDI);
  expect([await setting, pins.pinState(BUDI)]).toEqual([false, 'not_set']);
  let isMember = true;
  const late = pins.set(BUDI, PIN, () => isMember);
  isMember = false;
  expect(await late).toBe(false);

  await pins.set(BUDI, PIN, always);
  const checking = pins.check(BUDI, PIN);
  await null; // it has begun
  store.prune(new Set());
  expect([await checking, pins.pinState(BUDI)]).toMatchObject([{ ok: false, reason: 'not_set' }, 'not_set']);
});
