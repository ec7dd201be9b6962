// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { installManualBridge } from '../../testing/fixtures/manual-bridge';
import { snapshots } from '../logic/view-host/overlay';
import { bootUi } from './boot-ui';

test('the pictures of services go with the account that was signed in', async () => {
  const core = installManualBridge();
  const { dispose } = bootUi(core.bridge);
  const account = (id: string) => ({ phase: 'signed_in', account: { id, email: '' } });
  const picturesAfter = (change: unknown) => {
    snapshots.remember('wa', 'picture', snapshots.token());
    core.push('account:changed', change);
    return snapshots.get('wa') !== null;
  };
  await core.request('account:status').answer(account('ani')); // signed in before the application started
  assert.deepEqual(
    [account('budi'), account('budi'), { phase: 'signed_out', account: null }, account('budi')].map(picturesAfter),
    [false, true, false, true],
  );
  dispose();
});
