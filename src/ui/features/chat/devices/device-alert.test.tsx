// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import { showScreen } from '../../../../testing/fixtures/shown-screen';
import { putHvChatAlert } from '../../../state/chat/device-alerts';
import { DeviceAlert } from './device-alert';

// Focus must land on the dialog box itself and not on one of its buttons, where Enter or Space
// would press it.
test('a key that was meant for a message neither removes nor confirms the new device', async () => {
  await showScreen(DeviceAlert);
  const device = { device_id: 'd', label: 'Laptop', added_at_ms: 0, is_self: false };
  // `act` lets the render and its effects finish before the focus is read.
  await act(async () => putHvChatAlert('primary', device));
  assert.equal(document.activeElement?.getAttribute('role'), 'dialog');
});
