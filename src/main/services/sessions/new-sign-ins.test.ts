/*
 * Follows one cookie jar through guest, sign-in, renewals and sign-out, and checks when keeping
 * and flushing run, and in which order.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { createNewSignIns } from './new-sign-ins';

const url = 'https://chat.example/';

test('a new sign-in is made to last and brought to the disk at once; its renewal can wait', async () => {
  const timers = createManualTimers();
  const { cookies } = createMemoryHost().session('persist:chat');
  const done: string[] = [];
  const watched = { ...cookies, flush: async () => void done.push('flush') };
  createNewSignIns({ timers, log: nullLogger }).follow({ cookies: watched }, async () => void done.push('keep'));
  const set = async (name: string, value: string) => {
    await cookies.set({ url, name, value });
    // Exactly the quiet time, so a write that is due has run before the log is emptied for the
    // next step.
    await timers.advanceAsync(1_000);
    return done.splice(0).join();
  };
  assert.deepEqual([await set('theme', 'dark'), await set('sid', 'guest')], ['', 'keep,flush']);
  assert.deepEqual([await set('sid', 'guest'), await set('sid', 'dewi')], ['', 'keep,flush']);
  // Guest, dewi and the first three renewals fill the five remembered values; later ones are
  // ignored until a real removal forgets them.
  for (let renewal = 0; renewal < 5; renewal++) await set('sid', `dewi-${renewal}`);
  assert.equal(await set('sid', 'dewi-again'), '');
  await cookies.remove(url, 'sid');
  assert.equal(await set('sid', 'sari'), 'keep,flush');
});
