import assert from 'node:assert/strict';
import { afterEach, beforeEach, test } from 'vitest';
import type { AccountState } from '../../../shared/online/account-state';
import { setAccountStatus } from '../../state/live-resources/account-status';
import { windowSeenResource } from '../../state/live-resources/window-seen';
import { useAppStore } from '../../state/store/app-store';
import { startAccountAnnouncements } from './account-announcements';
import { toast, useToastStore } from './toast-queue';

const status = (phase: AccountState['phase'], email?: string) =>
  ({ phase, account: email ? { email } : null, error: null }) as AccountState;
const setLocked = (locked: boolean) => useAppStore.setState(({ lock }) => ({ lock: { ...lock, locked } }));
const said = () => useToastStore.getState().toasts.map(({ title }) => title);

let stop = () => {};
beforeEach(() => windowSeenResource.set(true));
afterEach(() => {
  stop();
  toast.dismiss();
});

test('greets whoever signs in, once it is known who that is', () => {
  stop = startAccountAnnouncements();
  setAccountStatus(status('signed_in', 'old@example.com')); // was there at the start
  setAccountStatus(status('signed_in', 'old@example.com'));
  assert.deepEqual(said(), []);
  setAccountStatus(status('signed_out'));
  setAccountStatus(status('signed_in'));
  assert.deepEqual(said(), []);
  setAccountStatus(status('signed_in', 'ani@example.com'));
  assert.deepEqual(said(), ['Masuk sebagai ani@example.com']);
});

test('waits behind the browser in which the person signed in', () => {
  stop = startAccountAnnouncements();
  setAccountStatus(status('signed_out'));
  windowSeenResource.set(false);
  setAccountStatus(status('signed_in', 'ani@example.com'));
  assert.deepEqual(said(), []);
  windowSeenResource.set(true);
  assert.equal(said().length, 1);
});

test('waits for the application to be unlocked, and forgets who has left by then', () => {
  stop = startAccountAnnouncements();
  setLocked(true);
  for (const hasLeft of [true, false]) {
    setLocked(true);
    setAccountStatus(status('signed_out'));
    setAccountStatus(status('signed_in', 'ani@example.com'));
    if (hasLeft) setAccountStatus(status('signed_out'));
    assert.deepEqual(said(), []);
    setLocked(false);
    assert.equal(said().length, hasLeft ? 0 : 1);
  }
});
