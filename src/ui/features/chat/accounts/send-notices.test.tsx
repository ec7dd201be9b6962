// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import type { HvChatAccounts } from '../../../../shared/chat/hvchat-state';
import { hvChatStateOff } from '../../../../shared/chat/hvchat-state';
import type { PrivacyScreenStatus } from '../../../../shared/privacy/privacy-screen-status';
import { showScreen } from '../../../../testing/fixtures/shown-screen';
import { closeToast, useToastStore } from '../../../logic/toasts/toast-queue';
import { type HvChatShellState, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { usePrivacyScreenStore } from '../../privacy/privacy-screen/privacy-screen-store';
import { SendNotices } from './send-notices';

/**
 * Label and slot are the same text, so the titles of the toasts can be compared with slots. The
 * cast leaves out the fields that are not needed here.
 */
const accountsOf = (...list: Array<[slot: string, login: string]>) =>
  ({ accounts: list.map(([slot, login]) => ({ slot, login, label: slot })) }) as unknown as HvChatAccounts;
const change = (state: Partial<HvChatShellState>) => act(async () => useHvChatShellStore.setState(state));

test('a notice of lost messages stays until it is closed, and goes with its account', async () => {
  const core = await showScreen(SendNotices);
  // Notices are held back until the window counts as seen, so this has to come before the lost
  // sends.
  await act(async () => core.push('window:seenChanged', true));
  // With several accounts a title reads 'Budi: …', and the part before the colon tells whose
  // notice it is.
  const shown = () => useToastStore.getState().toasts.map(({ title }) => title.split(':')[0]);
  const lost = { ...hvChatStateOff(), lostSends: 1 };
  await change({
    accounts: accountsOf(['Budi', 'active'], ['Sari', 'active'], ['Dewi', 'active']),
    states: { Budi: lost, Sari: lost, Dewi: lost },
  });
  assert.deepEqual(shown(), ['Budi', 'Sari', 'Dewi']);
  const cover = (active: boolean) =>
    act(async () => usePrivacyScreenStore.setState({ status: { active } as PrivacyScreenStatus }));
  // The cover unmounts the notices, and their cleanup dismisses the toasts. Uncovering mounts them
  // with an empty memory, so the same count of 1 is told again.
  await cover(true);
  assert.deepEqual(shown(), []);
  await cover(false);
  assert.deepEqual(shown(), ['Budi', 'Sari', 'Dewi']);
  // Taking a toast away behind the cover must not count as the user having read it.
  assert.ok(!core.waiting().includes('hvchat:ackLostSends'));

  // Index 2 is Dewi, and closing by hand is what sends the acknowledgement.
  closeToast(useToastStore.getState().toasts[2]!);
  assert.deepEqual(core.request('hvchat:ackLostSends').args, ['Dewi']);
  // Sari's sign-in has ended and Dewi is gone from the list, so just Budi's notice may stay.
  await change({ accounts: accountsOf(['Budi', 'active'], ['Sari', 'ended']) });
  assert.deepEqual(shown(), ['Budi']);
});
