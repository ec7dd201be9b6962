/*
 * Follows a wish to open a setting through section names, tab lookup and the stores that hold the
 * focus and the last tab. Those stores live as long as the module and carry over between tests, so
 * the nonce is compared with its earlier value.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { dialogInput } from '../dialogs/dialog-store';
import { openSettingsAt, takeSettingsFocus, useSettingsFocusStore, useSettingsTabMemory } from './settings-focus';
import { resolveSettingsSection } from './settings-sections';
import { settingsAnchorLocation } from './settings-tabs';

test('other names lead to a section, unknown ones to the general one', () => {
  // Names are matched by case, so "Network" is unknown, and "constructor" must not be found as an
  // inherited property.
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
  // The first call takes the anchor and clears it, which leaves null for the second.
  assert.deepEqual([takeSettingsFocus(), takeSettingsFocus()], ['general.language', null]);
  assert.deepEqual(dialogInput('settings'), { tab: 'general' });
});

test('a setting is found on its tab, which is then the one that shows', () => {
  assert.deepEqual(settingsAnchorLocation('account.webControl.toggle'), { section: 'account', tab: 'web' });
  // Without a dot the last character is cut off: "privacy" is looked up as "privac". The team
  // section has no tabs at all.
  const unknown = ['', 'privacy', 'privacy.nothing', 'constructor.name', 'team.members'];
  assert.deepEqual(
    unknown.map(settingsAnchorLocation),
    unknown.map(() => null),
  );
  // No tab is passed here; it is derived from the anchor, since `clickWakes` lies on the memory
  // tab.
  openSettingsAt('services', 'services.clickWakes');
  assert.equal(useSettingsTabMemory.getState().bySection['services'], 'memory');
});
