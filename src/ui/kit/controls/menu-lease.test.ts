// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { afterEach, test, vi } from 'vitest';
import { changeMenu } from './menu-lease';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

for (const { title, hasIt, hasItLater, closesAtOnce, isOpen } of [
  { title: 'closes when the person asks', hasIt: true, hasItLater: true, closesAtOnce: true, isOpen: false },
  { title: 'stays while the window lacks the keyboard for a moment', hasIt: false, hasItLater: true, isOpen: true },
  { title: 'closes when the person has gone elsewhere', hasIt: false, hasItLater: false, isOpen: false },
]) {
  test(`a menu ${title}`, () => {
    vi.useFakeTimers();
    const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(hasIt);
    let state = true;
    changeMenu(false, (next) => {
      state = next;
    });
    assert.equal(state, !closesAtOnce);
    hasFocus.mockReturnValue(hasItLater);
    vi.runAllTimers();
    assert.equal(state, isOpen);
  });
}
