import assert from 'node:assert/strict';
import { test } from 'vitest';
import { PRIVACY_TAB_LOADERS, SECTION_LOADERS } from '../../boot/lists/section-loaders';
import { dialogInput, useDialogStore } from '../dialogs/dialog-store';
import { openSettingsAt, takeSettingsFocus, useSettingsFocusStore, useSettingsTabMemory } from './settings-focus';
import { resolveSettingsSection, SETTINGS_SECTIONS } from './settings-sections';
import { findSettingsTab } from './settings-tabs';

for (const section of SETTINGS_SECTIONS) SECTION_LOADERS[section] ??= () => Promise.reject(new Error('not needed'));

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
  openSettingsAt('general', 'general.language');
  const { nonce } = useSettingsFocusStore.getState();
  openSettingsAt('general', 'general.language');
  assert.equal(useSettingsFocusStore.getState().nonce, nonce + 1);
  assert.deepEqual([takeSettingsFocus(), takeSettingsFocus()], ['general.language', null]);
  assert.deepEqual(dialogInput('settings'), { tab: 'general' });
});

test('what this build lacks leaves everything as it is', () => {
  const before = [useDialogStore.getState(), useSettingsFocusStore.getState(), useSettingsTabMemory.getState()];
  delete PRIVACY_TAB_LOADERS.lock;
  openSettingsAt('privacy', 'privacy.lock');
  delete SECTION_LOADERS.ai;
  openSettingsAt('ai', undefined, { tab: 'connection' });
  assert.deepEqual(
    [useDialogStore, useSettingsFocusStore, useSettingsTabMemory].map((store) => store.getState()),
    before,
  );
});

test('a setting is found on its tab, which is then the one that shows', () => {
  assert.deepEqual(findSettingsTab('account.webControl.toggle'), { section: 'account', tab: 'web' });
  const unknown = ['', 'privacy', 'privacy.nothing', 'constructor.name', 'team.members'];
  assert.deepEqual(
    unknown.map(findSettingsTab),
    unknown.map(() => null),
  );
  openSettingsAt('services', 'services.clickWakes');
  assert.equal(useSettingsTabMemory.getState().bySection['services'], 'memory');
});
