// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import type { HvChatAccounts } from '../../../../shared/chat/hvchat-state';
import { hvChatStateOff } from '../../../../shared/chat/hvchat-state';
import { showScreen } from '../../../../testing/fixtures/shown-screen';
import { useToastStore } from '../../../logic/toasts/toast-queue';
import { type HvChatShellState, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { SendNotices } from './send-notices';

const accountsOf = (...list: Array<[slot: string, login: string]>) =>
  ({ accounts: list.map(([slot, login]) => ({ slot, login, label: slot })) }) as unknown as HvChatAccounts;
const change = (state: Partial<HvChatShellState>) => act(async () => useHvChatShellStore.setState(state));

test('a notice of lost messages stays while its account can be looked at, and goes with it', async () => {
  const core = await showScreen(SendNotices);
  await act(async () => core.push('window:seenChanged', true));
  const shown = () => useToastStore.getState().toasts.map(({ title }) => title.split(':')[0]);
  const lost = { ...hvChatStateOff(), lostSends: 1 };
  await change({
    accounts: accountsOf(['Budi', 'active'], ['Sari', 'active'], ['Dewi', 'active']),
    states: { Budi: lost, Sari: lost, Dewi: lost },
  });
  assert.deepEqual(core.request('hvchat:ackLostSends').args, ['Budi']);
  await change({ states: {} }); // the core has taken note
  assert.deepEqual(shown(), ['Budi', 'Sari', 'Dewi']);
  await change({ accounts: accountsOf(['Budi', 'active'], ['Sari', 'ended']) });
  assert.deepEqual(shown(), ['Budi']);
});
