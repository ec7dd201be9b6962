import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import { onHiding, withdrawnOnHiding } from './hiding';

function setup() {
  const facts = { locked: false, lockedServices: ['a'], isActive: false };
  const listeners = { lock: () => {}, screen: () => {} };
  const listen = (name: keyof typeof listeners) => (listener: (status: never) => void) => {
    listeners[name] = listener as () => void;
    return () => {};
  };
  const lock = { status: () => facts as unknown as LockStatus, onChange: listen('lock') };
  const privacyScreen = { isActive: () => facts.isActive, onChange: listen('screen') };
  return { facts, listeners, deps: { lock, privacyScreen } };
}

test('hiding is told when something more is hidden, and not with other news', () => {
  const { facts, listeners, deps } = setup();
  let isTold = false;
  onHiding(deps, () => {
    isTold = true;
  });
  const steps: Array<[keyof typeof listeners, Partial<typeof facts>, hidesMore: boolean]> = [
    ['lock', {}, false],
    ['lock', { lockedServices: ['a', 'b'] }, true],
    ['lock', { lockedServices: ['b'] }, false],
    ['lock', { locked: true }, true],
    ['lock', {}, false], // a wrong secret, while the pad's own menu is open
    ['screen', { isActive: true }, true],
    ['screen', {}, false], // one more notification is held
  ];
  for (const [source, change, hidesMore] of steps) {
    isTold = false;
    Object.assign(facts, change);
    listeners[source]();
    assert.equal(isTold, hidesMore, JSON.stringify(facts));
  }
});

test('a question that is open goes with what is hidden; one that the person asks for behind a lock stays', async () => {
  const { facts, listeners, deps } = setup();
  const signals: Array<Pick<AbortSignal, 'aborted'>> = [];
  const ask = withdrawnOnHiding(deps, async ({ signal }) => {
    signals.push(signal!);
    return new Promise(() => {});
  });
  const box = { type: 'question', message: 'Close this window?', buttons: ['Close', 'Keep open'] } as const;
  void ask(box);
  facts.locked = true;
  listeners.lock();
  void ask(box);
  listeners.lock();
  assert.deepEqual(
    signals.map(({ aborted }) => aborted),
    [true, false],
  );
});
