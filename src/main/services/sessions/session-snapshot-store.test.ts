/*
 * Checks the in-memory store for sleeping pages with small limits: 100 characters for an origin,
 * 150 for a service and 300 in total, so a few calls reach each of them. Sizes are plain numbers
 * given to `put`, because the store adds up the `chars` it is told and does not measure the
 * entries.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { StorageEntries } from './page-session';
import { SessionSnapshotStore } from './session-snapshot-store';

const A = 'telegram-00000a';
const B = 'telegram-00000b';
const C = 'telegram-00000c';
const HOME = 'https://a.example/';
const X = 'https://x.example';
const Y = 'https://y.example';

const filled: StorageEntries = [['token', 'value']];
const setup = () => {
  const store = new SessionSnapshotStore({ perOrigin: 100, perService: 150, total: 300 });
  return {
    store,
    put: (id: string, origin: string, chars: number, at = 1) => store.putOrigin(id, origin, filled, chars, at),
  };
};

test('hands each part out once, and an address only for the home it was remembered for', () => {
  const { store, put } = setup();
  put(A, X, 10, 5);
  store.setUrl(A, 'https://a.example/chat/7', HOME, 6);
  assert.equal(store.pendingOrigins(A), 1);
  assert.deepEqual(store.takeOriginEntry(A, X), { entries: filled, at: 5 });
  assert.equal(store.takeOriginEntry(A, X), null);
  assert.deepEqual(store.takeUrlEntry(A, HOME), { url: 'https://a.example/chat/7', at: 6 });
  // Taking the last part also removes the service's record.
  assert.equal(store.has(A), false);

  store.setUrl(A, 'https://a.example/chat/7', HOME, 6);
  assert.equal(store.takeUrlEntry(A, 'https://new.example/'), null);
  // The address is already gone: asking with the wrong home has used it up.
  assert.equal(store.takeUrlEntry(A, HOME), null);
});

test('an emptied storage forgets what was captured before', () => {
  const { store, put } = setup();
  put(A, X, 10);
  // True means accepted, although nothing is held afterwards.
  assert.equal(store.putOrigin(A, X, [], 0, 2), true);
  assert.deepEqual([store.exportAll(), store.totalChars()], [[], 0]);
});

test('refuses what is too large for a service, with the outdated capture but not the others', () => {
  const { store, put } = setup();
  put(A, X, 100);
  put(A, Y, 50);
  // The old 50 of `Y` do not count against their replacement: 100 + 51 is over 150, while 100 + 50
  // just fits. For `B`, 101 is too much for one origin.
  assert.deepEqual(
    [store.wouldFit(A, Y, 51), store.wouldFit(A, Y, 50), store.wouldFit(B, X, 101)],
    [false, true, false],
  );
  assert.equal(put(A, Y, 51), false);
  assert.deepEqual(
    store.exportAll().map(({ id, origins }) => [id, origins.map(({ origin }) => origin)]),
    [[A, [X]]],
  );
  assert.equal(store.totalChars(), 100);
});

test('makes room by forgetting whole services, the longest asleep first', () => {
  const { store, put } = setup();
  put(A, X, 100, 3);
  put(B, X, 100, 1);
  put(B, Y, 50, 2);
  put(C, X, 100, 1); // older than the others, but just being stored
  // `C` raises the total from 250 to 350. Of the others, `B` was last changed at 2 and `A` at 3,
  // so `B` goes with both origins, 150 in all, and 200 remain.
  assert.deepEqual([store.has(A), store.has(B), store.has(C), store.totalChars()], [true, false, true, 200]);
});

test('drops what is too old or dated in the future', () => {
  const { store, put } = setup();
  put(A, X, 10, 99);
  put(A, Y, 10, 100);
  store.setUrl(B, HOME, HOME, 201);
  put(C, X, 10, 200);
  // Both bounds are inclusive: 100 and 200 stay, 99 and 201 go. `A` is listed although it keeps
  // `Y`, because it lost something.
  assert.deepEqual(store.prune(100, 200), [A, B]);
  assert.deepEqual([store.pendingOrigins(A), store.has(B), store.has(C)], [1, false, true]);
});
