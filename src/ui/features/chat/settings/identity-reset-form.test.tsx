// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import { press, showScreen, typeText } from '../../../../testing/fixtures/shown-screen';
import { SLOT } from '../../../../testing/played-core/chat-samples';
import { newestToast, useToastStore } from '../../../logic/toasts/toast-queue';
import { loadHvChatEnglish } from '../../../texts/chat/chat-translator';
import { AccountSlotContext } from '../store/account-slot';
import { chatState, setChatState } from '../store/chat-store';
import { IdentityResetForm } from './identity-reset-form';

test('an identity that was started over says so and closes its dialog; a refused code leaves it open', async () => {
  // The button is pressed by its English label, so the texts must be there before the form is
  // drawn.
  await loadHvChatEnglish('en');
  const core = await showScreen(() => (
    <AccountSlotContext value={SLOT}>
      <IdentityResetForm />
    </AccountSlotContext>
  ));
  // The form is drawn without a dialog around it; closing shows only as `dialog` turning null in
  // the store.
  setChatState({ dialog: { type: 'settings', tab: 'privacy' } });
  const submit = async (answer: object) => {
    await press('Start identity over');
    await act(() => core.request('hvchat:identityReset').answer(answer));
  };
  // Typed once for both attempts: a refused code stays in the field, and without a code the button
  // would be disabled. The refusal comes first, while the dialog is still open.
  await typeText('ABCD-EFGH');
  await submit({ ok: false, error: 'reset_code_invalid' });
  assert.equal(chatState().dialog?.type, 'settings');
  await submit({ ok: true, value: null });
  assert.deepEqual([chatState().dialog, newestToast(useToastStore.getState())?.kind], [null, 'success']);
});
