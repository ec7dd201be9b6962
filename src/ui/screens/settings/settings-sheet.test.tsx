// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import type { NetworkProfileStatus } from '../../../shared/privacy/network-profile';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { LIVE_VIEW_OFF } from '../../../testing/played-core/live-view-samples';
import { CONNECTED_HUB, SIGNED_IN } from '../../../testing/played-core/online-records';
import { CATALOG, service } from '../../../testing/played-core/scenes';
import { EVERY_TEAM_STATE } from '../../../testing/played-core/team-samples';
import { liveViewResource } from '../../features/sharing/live-view/live-view-store';
import { closeSettings } from '../../logic/dialogs/dialog-store';
import { runShortcut } from '../../logic/keyboard/run-shortcut';
import { openSettingsAt, rememberSettingsTab } from '../../logic/settings-focus/settings-focus';
import { settingsTabsOf } from '../../logic/settings-focus/settings-tabs';
import { loadDialog } from '../../shell/dialog-loaders';
import { setAccountStatus } from '../../state/live-resources/account-status';
import { teamStatusResource } from '../../state/live-resources/team-status';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { setWorkspacesBase } from '../../state/store/workspaces';
import { loadDictionary, translatorFor } from '../../texts/dictionaries';
import { searchSettings, settingsEntryAnchor, settingsEntryTab, settingsEntryTabLabel } from './search/search-settings';
import { loadSections } from './section-loaders';

// Mounts the real settings dialog in happy-dom against a hand-driven bridge to the core, and
// checks search, navigation marks, typed times and the find shortcut. Before each test the stores
// are filled with sample records, then the dialog is loaded and rendered; the tests open sections
// through the same functions as the application and read the resulting document. Changes to state
// are wrapped in `act`, so React has finished its work before the document is read. The flag set
// here tells React that it runs under `act`; without it React warns about this.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let core: ReturnType<typeof installManualBridge>;
let root: Root;
beforeEach(async () => {
  // Installed before the stores are filled and the dialog is rendered, so that requests made from
  // then on reach this bridge. Each test gets a new one and sees only its own requests.
  core = installManualBridge();
  useAppStore.setState({ catalog: CATALOG, hub: CONNECTED_HUB });
  // The updater form keeps the other fields of the lock and changes only these two.
  useAppStore.setState(({ lock }) => ({ lock: { ...lock, configured: true, method: 'pin' } }));
  setAccountStatus(SIGNED_IN);
  liveViewResource.set(LIVE_VIEW_OFF);
  teamStatusResource.set(EVERY_TEAM_STATE); // else its settings stay hidden
  setServicesBase([service('telegram', 1)]);
  setWorkspacesBase([{ id: 'w', name: 'Toko', icon: 'store', color: '#10b981', muted: false, createdAt: '' }]);
  const Settings = (await loadDialog('settings'))!;
  root = createRoot(document.body.appendChild(document.createElement('div')));
  // The async form of `act` also lets promises settle that the first render started.
  await act(async () => root.render(<Settings />));
});
// Unmounting removes the dialog from the body, so the next test does not find two of them when it
// queries the document.
afterEach(() => act(async () => root.unmount()));

// Gathers every gap in one list and compares it with an empty one at the end, so a single run
// names all missing texts, tabs and anchors instead of stopping at the first.
test('everything that the search knows has its texts in both languages, and lies where it leads', {
  timeout: 120_000,
}, async () => {
  await loadDictionary('en');
  const missing: string[] = [];
  for (const section of await loadSections()) {
    for (const entry of section.search) {
      const found = { section, entry };
      const keys = [entry.title, entry.description, settingsEntryTabLabel(found), ...(entry.info ?? [])];
      for (const { t, lang } of [translatorFor('id'), translatorFor('en')]) {
        // A text counts as missing when the translator gives back the key itself or nothing. An
        // unknown key `a.b` would be listed as `a.b in id` and `a.b in en`. Absent descriptions
        // are skipped by `key &&`.
        missing.push(...keys.filter((key) => key && [key, ''].includes(t(key))).map((key) => `${key} in ${lang}`));
      }
      const tab = settingsEntryTab(found);
      const anchor = settingsEntryAnchor(found);
      const tabs = settingsTabsOf(section.id);
      // An entry that names a tab needs that tab in its section. One that names none must not have
      // an anchor in a section with tabs, since nothing would say which tab to show.
      if (tab === undefined ? anchor && tabs.length > 0 : !section.tabs?.[tab]) missing.push(`the tab of ${entry.id}`);
      // Without an anchor there is no single place to look for, so the entry has passed once its
      // texts and tab are right.
      if (anchor === null) continue;
      await act(async () => {
        // A different tab is remembered first, so the anchor is found only if opening really
        // switches to the right one.
        const another = tabs.find((other) => other !== tab);
        if (another) rememberSettingsTab(section.id, another); // the person saw it last
        openSettingsAt(section.id, anchor);
      });
      if (!document.querySelector(`[data-setting-anchor="${anchor}"]`)) missing.push(anchor);
    }
  }
  assert.deepEqual(missing, []);
});

test('its own name finds every setting', { timeout: 120_000 }, async () => {
  await loadDictionary('en');
  const sections = await loadSections();
  const names = new Set<string>();
  for (const { id } of sections) {
    // A section without tabs is still opened once, with the tab left undefined.
    for (const tab of settingsTabsOf(id).length > 0 ? settingsTabsOf(id) : [undefined]) {
      await act(async () => openSettingsAt(id, undefined, { tab }));
      const settings = document.querySelectorAll('[data-setting-anchor] :is([role=switch], [role=combobox])');
      for (const setting of settings) {
        // Without `aria-labelledby` the lookup uses an empty id and finds nothing, so the control
        // is passed over.
        const label = document.getElementById(setting.getAttribute('aria-labelledby') ?? '');
        if (label) names.add(label.textContent); // else it is one of a list, such as of services
      }
      // Sliders carry their name in `aria-label`, so they are read apart from the switches and
      // select boxes.
      for (const slider of document.querySelectorAll('[role=slider]')) names.add(slider.getAttribute('aria-label')!);
    }
  }
  // Guards the next check, which an empty set of names would pass as well.
  assert.ok(names.has('Sound') && names.has('Sleep after'));
  assert.deepEqual(
    [...names].filter((name) => searchSettings(name, sections, translatorFor('en')).length === 0),
    [],
  );
});

test('a section in trouble is marked in the navigation until it is well again', async () => {
  // Takes the part after the last hyphen of the tab's id, which is the section id that the trigger
  // got as its value. The result follows the order of the navigation.
  const marked = () =>
    [...document.querySelectorAll('[role=tab]:has([data-attention=danger])')].map(({ id }) => id.split('-').at(-1));
  const failing: NetworkProfileStatus = {
    profileId: 'net-000001',
    state: 'error',
    serviceIds: [],
    error: null,
    lastTest: null,
  };
  // Two sections get into trouble while a third one is open, which shows that the dots do not
  // depend on the selected page.
  await act(async () => {
    openSettingsAt('general');
    setAccountStatus({ ...SIGNED_IN, hubSuspended: true });
    useAppStore.setState({ networkStatuses: { 'net-000001': failing } });
  });
  assert.deepEqual(marked(), ['account', 'network']);
  await act(async () => {
    setAccountStatus(SIGNED_IN);
    useAppStore.setState({ networkStatuses: {} });
  });
  assert.deepEqual(marked(), []);
});

test('a time that was typed counts even when the settings close at once', async () => {
  await act(async () => openSettingsAt('notifications', 'notifications.dndSchedule'));
  const until = document.querySelectorAll<HTMLInputElement>('input[inputmode=numeric]')[1]!;
  // React puts its own `value` setter on the input to notice changes. Calling the one from the
  // prototype goes round it, so the input event that follows counts as a real change.
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  await act(async () => {
    write.call(until, '6.30');
    until.dispatchEvent(new Event('input', { bubbles: true }));
  });
  // Neither Enter nor a blur is sent first, so closing itself has to save the pending text. The
  // typed `6.30` must arrive as `06:30`, and only the `to` field may be in the patch.
  await act(async () => closeSettings());
  assert.deepEqual(core.request('settings:update').args, [{ doNotDisturb: { to: '06:30' } }]);
});

test('Ctrl+F searches the settings also when only the core hears it', async () => {
  await act(async () => openSettingsAt('general'));
  const search = document.activeElement;
  assert.equal(search?.getAttribute('role'), 'combobox');
  // Moves the focus away from the search box, otherwise the last check would hold without the
  // shortcut doing anything.
  document.querySelector<HTMLElement>('[role=switch]')!.focus();
  // Calls the shortcut directly, without a key event in the page, as when the core has caught the
  // keys.
  runShortcut({ kind: 'find' }, 'main');
  assert.equal(document.activeElement, search);
});
