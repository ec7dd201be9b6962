/*
 * Checks that the status fetched after an unlock does not overwrite a lock event that reached the
 * store first.
 */
import { expect, test } from 'vitest';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import { useAppStore } from '../../../state/store/app-store';
import { setLock } from '../../../state/store/records';
import { unlockApp } from './lock-requests';

test('a lock that comes right after an unlock keeps the window covered', async () => {
  const core = installManualBridge();
  const [open, locked] = [false, true].map((isLocked) => ({ ...useAppStore.getState().lock, locked: isLocked }));
  setLock(locked!);
  const unlocked = unlockApp('204816');
  await core.request('lock:unlock').answer({ ok: true });
  const status = core.request('lock:status');
  // A copy with equal fields is enough, because the request compares the stored object by
  // reference.
  setLock({ ...locked! }); // the event overtakes the answer
  await status.answer(open);
  expect([await unlocked, useAppStore.getState().lock.locked]).toEqual([{ ok: true }, true]);
});
