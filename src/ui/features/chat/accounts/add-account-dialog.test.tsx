// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { test } from 'vitest';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import { chatAccount } from '../../../../testing/played-core/chat-samples';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { AddAccountDialog } from './add-account-dialog';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('who cancels before the core has told of the start still cancels it', async () => {
  const core = installManualBridge();
  useHvChatShellStore.setState({ accounts: { accounts: [chatAccount()], max: 5, canAdd: true, adding: null } });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<AddAccountDialog relogin={null} />));
  const footer = () => [...document.querySelectorAll<HTMLElement>('[role=dialog] button')];
  const press = (text: RegExp) =>
    act(async () =>
      footer()
        .find((one) => text.test(one.textContent ?? ''))!
        .click(),
    );

  await press(/Lanjut|Continue/);
  await press(/Batal|Cancel/);
  assert.deepEqual(
    core.waiting().filter((channel) => channel.startsWith('hvchat:addAccount')),
    ['hvchat:addAccountStart', 'hvchat:addAccountCancel'],
  );
  await act(async () => root.unmount());
});
