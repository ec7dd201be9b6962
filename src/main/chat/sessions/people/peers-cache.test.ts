import { expect, test } from 'vitest';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { createPeersCache } from './peers-cache';
import type { StoredPeer } from './peers-file';

const HOUR = 3_600_000;
const offline: HvChatFailure = { ok: false, error: 'not_connected' };
const user = (account_id: string) => ({ account_id, username: null, display_name: account_id.toUpperCase() });

function setup(stored: StoredPeer[] = [], maxEntries = 2_000) {
  const timers = createManualTimers(2_000 * HOUR);
  const asked: string[] = [];
  const written: StoredPeer[][] = [];
  const world = { isOnline: true };
  const cache = createPeersCache({
    file: { read: () => stored, write: (entries) => void written.push([...entries]) },
    async resolve(ids) {
      asked.push(ids.join());
      await Promise.resolve();
      if (!world.isOnline) return { users: [], answered: [], failure: offline };
      return { users: ids.filter((id) => id !== 'x').map(user), answered: [...ids], failure: null };
    },
    timers,
    now: timers.monotonicMs,
    options: { maxEntries },
  });
  return { cache, timers, asked, written, world };
}

test('asks for each name once a day, and lives on old ones without a network', async () => {
  const { cache, timers, asked, written, world } = setup();
  expect(await cache.resolve([])).toEqual({ ok: true, value: [] });
  const [first] = await Promise.all([cache.resolve(['b', 'x', 'a', 'b']), cache.resolve(['a'])]);
  expect(first).toEqual({ ok: true, value: [user('b'), user('a')] });
  await cache.resolve(['x', 'a']);
  timers.advance(600_000);
  await cache.resolve(['x']);
  expect(asked).toEqual(['b,x,a', 'x']);
  expect(written).toHaveLength(1);

  timers.advance(24 * HOUR);
  world.isOnline = false;
  expect(await cache.resolve(['a', 'new'])).toEqual({ ok: true, value: [user('a')] });
  expect(await cache.resolve(['new'])).toEqual(offline);
  timers.advance(30 * 24 * HOUR);
  expect(cache.known('a')).toBe(null);
});

test('whoever had a username that is somebody else’s now is asked for anew', async () => {
  const { cache, asked } = setup();
  const ayu = { account_id: 'a', username: 'ayu', display_name: 'Ayu' };
  for (const known of [ayu, { ...ayu, account_id: 'b', username: null }]) cache.note(known);
  cache.note({ ...ayu, account_id: 'c' });
  expect(cache.known('a')).toEqual(ayu); // until the answer is there
  expect(await cache.resolve(['a', 'b', 'c'])).toMatchObject({ value: [{ username: null }, {}, { username: 'ayu' }] });
  expect(asked).toEqual(['a']);
});

test('begins with what was stored, drops what is too old or too much, and writes nothing after its end', () => {
  const at = 2_000 * HOUR;
  const { cache, timers, written } = setup(
    [
      { ...user('old'), at: at - 720 * HOUR },
      { ...user('a'), at },
    ],
    2,
  );
  cache.note(user('b'));
  cache.note(user('c'));
  expect(['old', 'a', 'b', 'c'].map((id) => cache.known(id)?.display_name ?? null)).toEqual([null, null, 'B', 'C']);
  cache.dispose();
  timers.advance(HOUR);
  expect(written).toEqual([]);
});
