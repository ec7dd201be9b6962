/*
 * Fills the store with two services, one running and one hibernated, then checks which items the
 * palette's list builders offer and what choosing one asks of the core. Each lookup builds all
 * five lists anew from the store's present state, so a test changes the store first and looks
 * again afterwards. Requests end up in a manual bridge, where a test reads their arguments.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { runtime, service } from '../../../testing/played-core/scenes';
import { initialAppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { setActiveBase, setServicesBase } from '../../state/store/services';
import { loadDictionary } from '../../texts/dictionaries';
import { getTranslator } from '../../texts/ui-translator';
import { actionItems, toolItems } from './action-items';
import { appearanceItems } from './appearance-items';
import { rankPaletteEntries } from './ranking';
import { serviceItems, workspaceItems } from './service-items';

const whatsapp = service('whatsapp', 1);
const asleep = service('telegram', 2);

let core: ReturnType<typeof installManualBridge>;
beforeEach(async () => {
  core = installManualBridge();
  await loadDictionary('en');
  // Replaces the whole state, so that nothing from an earlier test stays. It has to come before
  // the services are set, as it would wipe them.
  useAppStore.setState(initialAppState({ userAgent: '', language: 'id' }, 0), true);
  setServicesBase([whatsapp, asleep]);
  useAppStore.setState({
    states: { [whatsapp.id]: runtime(whatsapp.id), [asleep.id]: runtime(asleep.id, { status: 'hibernated' }) },
  });
});

const items = () => {
  const context = { app: useAppStore.getState(), translator: getTranslator() };
  return [serviceItems, workspaceItems, actionItems, toolItems, appearanceItems].flatMap((list) => list(context));
};
const find = (value: string) => items().find((item) => item.value === value);
const best = (query: string) => rankPaletteEntries(items(), query)[0]!;

test('what needs an open page is offered only with one', () => {
  const needing = ['action:home', 'action:find', 'action:reload', 'action:hibernate'];
  // An item that is missing from the lists counts as disabled, so leaving a command out and
  // greying it both pass as not offered.
  const isUsable = (value: string) => !(find(value) ?? { disabled: true }).disabled;
  assert.deepEqual(needing.filter(isUsable), []);
  setActiveBase(whatsapp.id);
  assert.deepEqual(needing.filter(isUsable), needing);
  const { lock } = useAppStore.getState();
  useAppStore.setState({ lock: { ...lock, lockedServices: [whatsapp.id] } });
  assert.deepEqual(needing.filter(isUsable), ['action:home']);
});

test('a command is found in either language, and does what it says', async () => {
  // Compares values, since both queries must lead to the same item, whatever language its label is
  // in.
  assert.equal(best('switch language').value, best('ganti bahasa').value);
  best('switch language').onSelect();
  assert.deepEqual(core.request('settings:update').args, [{ language: 'en' }]);
  best('wake up').onSelect();
  assert.deepEqual(core.request('services:wake').args, [asleep.id]);
});
