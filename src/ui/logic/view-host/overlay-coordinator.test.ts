import assert from 'node:assert/strict';
import { afterEach, test, vi } from 'vitest';
import { createOverlayCoordinator, type OverlayMode } from './overlay-coordinator';

afterEach(() => void vi.useRealTimers());

function setup() {
  const requests: string[] = [];
  const waiting: Array<{ resolve: (answer: { snapshot: unknown }) => void; reject: (error: Error) => void }> = [];
  const coordinator = createOverlayCoordinator({
    setOverlay(open, mode?: OverlayMode) {
      requests.push(open ? `open ${mode}` : 'close');
      return new Promise((resolve, reject) => waiting.push({ resolve, reject }));
    },
  });
  /** The core answers the request it is working on. */
  async function answer(snapshot: string | null = null) {
    waiting.shift()?.resolve({ snapshot });
    await new Promise((resolve) => setImmediate(resolve));
  }
  return { ...coordinator, requests, waiting, answer };
}

test('a dialog over a menu blurs at once and asks for its own picture only where there is none', async () => {
  const { acquire, getState, requests, answer } = setup();
  const endMenu = acquire('plain');
  await answer('sharp');
  const endDialog = acquire('blur');
  assert.equal(getState().mode, 'blur');
  await answer('blurred');
  assert.deepEqual([getState().snapshot, getState().captured], ['sharp', 'plain']);

  endDialog();
  assert.equal(getState().mode, 'plain');
  assert.deepEqual(requests, ['open plain', 'open blur']); // never back to "plain" while it stays open
  endMenu();
  endMenu();
  await answer();
  assert.deepEqual(requests.slice(2), ['close']);
  assert.deepEqual([getState().ready, getState().snapshot], [false, null]);
});

test('a lease that comes and goes during a request changes nothing until that is answered', async () => {
  const { acquire, requests, answer } = setup();
  acquire('plain')();
  acquire('plain')();
  assert.deepEqual(requests, ['open plain']);
  await answer('late');
  assert.deepEqual(requests, ['open plain', 'close']);
});

test('a refresh closes and opens again, but only behind a dialog', async () => {
  const { acquire, refresh, requests, getState, answer } = setup();
  acquire('plain');
  await answer();
  refresh();
  acquire('blur');
  await answer();
  refresh();
  await answer();
  await answer('new');
  assert.deepEqual(requests, ['open plain', 'open blur', 'close', 'open blur']);
  assert.deepEqual([getState().session, getState().snapshot], [2, 'new']);
});

test('what waits for the picture is shown without one when the core fails or is too slow', async () => {
  vi.useFakeTimers();
  const { acquire, getState, waiting } = setup();
  const release = acquire('plain');
  await vi.advanceTimersByTimeAsync(4_000);
  assert.deepEqual([getState().ready, getState().snapshot], [true, null]);
  waiting.shift()?.resolve({ snapshot: 'too late' });
  await vi.advanceTimersByTimeAsync(0);
  assert.equal(getState().snapshot, null);

  release();
  waiting.shift()?.reject(new Error('gone'));
  await vi.advanceTimersByTimeAsync(0);
  acquire('blur');
  assert.equal(waiting.length, 1); // the failed close counts as closed, so it opens again
});

test('pressing on the picture ends menus and tips, never dialogs', async () => {
  const { acquire, dropPlain, getState } = setup();
  acquire('plain');
  acquire('blur');
  dropPlain();
  assert.equal(getState().mode, 'blur');
  const before = getState();
  dropPlain();
  assert.equal(getState(), before);
});
