// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import { press, showScreen, typeText } from '../../../../testing/fixtures/shown-screen';
import { SLOT } from '../../../../testing/played-core/chat-samples';
import { loadHvChatEnglish } from '../../../texts/chat/chat-translator';
import { AccountSlotContext } from '../store/account-slot';
import { Onboarding } from './onboarding';

const profile = {
  account_id: null,
  username: null,
  display_name: null,
  suggested_display_name: 'Eka',
  discoverable: true,
  username_change_available_at: null,
};

test('the name of this computer can be typed at once, and the keyboard comes back to its button', async () => {
  await loadHvChatEnglish('en');
  await showScreen(() => (
    <AccountSlotContext value={SLOT}>
      <Onboarding />
    </AccountSlotContext>
  ));
  await press(/another device|other device/i);
  await press('Rename');
  assert.equal(document.activeElement?.tagName, 'INPUT');
  await press('Cancel');
  assert.equal(document.activeElement?.textContent, 'Rename');
});

test('a name that was typed is still there after a step back, and is the one that is saved', async () => {
  await loadHvChatEnglish('en');
  const core = await showScreen(() => (
    <AccountSlotContext value={SLOT}>
      <Onboarding />
    </AccountSlotContext>
  ));
  const shown = () => document.querySelector<HTMLInputElement>('input')?.value;
  await act(() => core.request('hvchat:readProfile').answer({ ok: true, value: profile }));
  await press('Get started');
  assert.equal(shown(), 'Eka');
  await typeText('Eka Pratama');
  await press('Back');
  await press('Get started');
  assert.equal(shown(), 'Eka Pratama');

  await press('Use this name');
  const { args, answer } = core.request('hvchat:setDisplayName');
  assert.deepEqual(args, [SLOT, 'Eka Pratama']);
  await act(() => answer({ ok: true, value: { ...profile, display_name: 'Eka Pratama' } }));
  assert.equal(shown(), '');
});
