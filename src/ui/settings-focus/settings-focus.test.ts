import assert from 'node:assert/strict';
import { test } from 'vitest';
import { useDialogStore } from '../dialogs/dialog-store';
import { openSettingsAt, takeSettingsFocus, useSettingsFocusStore } from './settings-focus';
import { resolveSettingsSection } from './settings-sections';

test('other names lead to a section, unknown ones to the general one', () => {
  const names = ['network', 'vpn', 'screenShare', 'Network', 'constructor', '', undefined];
  assert.deepEqual(names.map(resolveSettingsSection), [
    'network',
    'network',
    'calls',
    'general',
    'general',
    'general',
    'general',
  ]);
});

test('a setting can be brought into view again and again, each time once', () => {
  openSettingsAt('privacy', 'privacy.telemetry');
  const { nonce } = useSettingsFocusStore.getState();
  openSettingsAt('privacy', 'privacy.telemetry');
  assert.equal(useSettingsFocusStore.getState().nonce, nonce + 1);
  assert.deepEqual([takeSettingsFocus(), takeSettingsFocus()], ['privacy.telemetry', null]);
  assert.deepEqual(useDialogStore.getState().settings, { tab: 'privacy' });
});
