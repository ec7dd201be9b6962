import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import { onHiding } from './hiding';

test('hiding is told when something more is hidden, and not with other news', () => {
  const facts = { locked: false, lockedServices: ['a'], isActive: false };
  const listeners = { lock: () => {}, screen: () => {} };
  const listen = (name: keyof typeof listeners) => (listener: (status: never) => void) => {
    listeners[name] = listener as () => void;
    return () => {};
  };
  let isTold = false;
  const lock = { status: () => facts as unknown as LockStatus, onChange: listen('lock') };
  const privacyScreen = { isActive: () => facts.isActive, onChange: listen('screen') };
  onHiding({ lock, privacyScreen }, () => {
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
