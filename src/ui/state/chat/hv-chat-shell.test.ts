import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import type { HvChatAccounts, HvChatState } from '../../../shared/chat/hvchat-state';
import { loadHvChatAccountsExtension, setHvChatAccountsLoader, setHvChatDialog } from './accounts-extension';
import { dismissHvChatAlert, putHvChatAlert, setHvChatAlerts } from './device-alerts';
import {
  hvChatVisible,
  openHvChat,
  selectHvChatSlot,
  switchHvChatAccount,
  useHvChatShellStore,
} from './hv-chat-shell-store';

const shell = () => useHvChatShellStore.getState();
const initial = shell();
const accounts = { accounts: [{ slot: 'main' }, { slot: 'extra' }] } as unknown as HvChatAccounts;
beforeEach(() => useHvChatShellStore.setState(initial, true));

test('opens only accounts that exist, and any while none are known', () => {
  assert.equal(openHvChat('anything'), true);
  useHvChatShellStore.setState({ ...initial, accounts });
  assert.equal(openHvChat('anything'), false);
  assert.equal(shell().open, false);
  switchHvChatAccount(3);
  assert.equal(shell().open, false);
  switchHvChatAccount(1);
  assert.deepEqual([shell().open, shell().active], [true, 'extra']);
});

test('another account closes every dialog but the one that adds an account', () => {
  useHvChatShellStore.setState({ accounts });
  setHvChatDialog({ type: 'manage', slot: 'main' });
  selectHvChatSlot('main');
  assert.equal(shell().dialog, null);
  setHvChatDialog({ type: 'add', relogin: null });
  selectHvChatSlot('extra');
  assert.equal(shell().dialog?.type, 'add');
});

test('alerts of one account stay together, one for each device', () => {
  const shown = () => shell().alerts.map(({ slot, device_id }) => `${slot} ${device_id}`);
  setHvChatAlerts([]);
  for (const [slot, device] of ['main 1', 'extra 1', 'main 2', 'main 1'].map((alert) => alert.split(' '))) {
    putHvChatAlert(slot!, { device_id: device!, label: '', is_self: false, added_at_ms: 0 });
  }
  assert.deepEqual(shown(), ['main 1', 'main 2', 'extra 1']);
  dismissHvChatAlert('1');
  assert.deepEqual(shown(), ['main 2', 'extra 1']);
  dismissHvChatAlert();
  assert.deepEqual(shown(), ['extra 1']);
});

test('all who need the chat screens share one load, and a failed one is tried again', async () => {
  let count = 0;
  setHvChatAccountsLoader(async () => {
    if (++count === 1) throw new Error('offline');
    return {} as Awaited<ReturnType<typeof loadHvChatAccountsExtension>>;
  });
  await assert.rejects(loadHvChatAccountsExtension());
  await Promise.all([loadHvChatAccountsExtension(), loadHvChatAccountsExtension()]);
  assert.equal(count, 2);
});

test('without access HV Chat shows only while there is a way in', () => {
  const state = (changes: object) => ({ available: true, phase: 'no_access', beta: null, ...changes }) as HvChatState;
  const visible = [{}, { betaRevoked: true }, { beta: { quota_open: true } }, { phase: 'ready' }].map((changes) =>
    hvChatVisible(state(changes)),
  );
  assert.deepEqual(visible, [false, true, true, true]);
  assert.equal(hvChatVisible(state({ phase: 'ready', available: false })), false);
});
