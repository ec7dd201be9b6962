// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import { LOGIN_DETECTORS, startLoginWatcher } from './login-watcher';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('WhatsApp shows its chats or a code', () => {
  const seen = ['<p>', '<b class="landing-wrapper">', '<b class="landing-wrapper"></b><b id="side">'].map((page) => {
    document.body.innerHTML = page;
    return LOGIN_DETECTORS['whatsapp']?.(document);
  });
  assert.deepEqual(seen, [null, false, true]);
});

test('reports a state that two checks have seen', () => {
  const states = [null, false, true, true, null, true, true, false, null, false, false];
  const reported: boolean[] = [];
  startLoginWatcher(
    () => states.shift() ?? null,
    (isSignedIn) => reported.push(isSignedIn),
  );
  vi.advanceTimersByTime(20_000);
  assert.deepEqual(reported, [true, false]);
});
