import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import { closeMenuOnHiding } from './menu-gate';

test('an open menu goes when something more is hidden, and stays at all other news', () => {
  const facts = { locked: false, lockedServices: ['a'], isActive: false };
  const listeners = { lock: () => {}, screen: () => {} };
  const listen = (name: keyof typeof listeners) => (listener: (status: never) => void) => {
    listeners[name] = listener as () => void;
    return () => {};
  };
  let isClosed = false;
  closeMenuOnHiding({
    lock: { status: () => facts as unknown as LockStatus, onChange: listen('lock') },
    privacyScreen: { isActive: () => facts.isActive, onChange: listen('screen') },
    closeMenu() {
      isClosed = true;
    },
  });
  const steps: Array<[keyof typeof listeners, Partial<typeof facts>, closes: boolean]> = [
    ['lock', {}, false],
    ['lock', { lockedServices: ['a', 'b'] }, true],
    ['lock', { lockedServices: ['b'] }, false],
    ['lock', { locked: true }, true],
    ['lock', {}, false], // a wrong secret, while the pad's own menu is open
    ['screen', { isActive: true }, true],
    ['screen', {}, false], // one more notification is held
  ];
  for (const [source, change, closes] of steps) {
    isClosed = false;
    Object.assign(facts, change);
    listeners[source]();
    assert.equal(isClosed, closes, JSON.stringify(facts));
  }
});
