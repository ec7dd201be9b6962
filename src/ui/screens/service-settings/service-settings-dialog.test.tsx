// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { CATALOG, service } from '../../../testing/played-core/scenes';
import { closeServiceSettings, isDialogOpen, openServiceSettings } from '../../logic/dialogs/dialog-store';
import { useToastStore } from '../../logic/toasts/toast-queue';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { ServiceSettingsDialog } from './service-settings-dialog';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const telegram = service('telegram', 1);
const gmail = service('gmail', 2);
let core: ReturnType<typeof installManualBridge>;
let root: Root;
beforeEach(async () => {
  core = installManualBridge();
  useAppStore.setState(({ lock }) => ({ catalog: CATALOG, lock: { ...lock, lockedServices: [] } }));
  setServicesBase([telegram, gmail]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<ServiceSettingsDialog />));
});
afterEach(async () => {
  await act(async () => closeServiceSettings());
  await act(async () => root.unmount());
});

const open = (...args: Parameters<typeof openServiceSettings>) => act(async () => openServiceSettings(...args));
const dialog = () => document.querySelector('[role=dialog][data-state=open]');
const nameField = () => dialog()!.querySelector('input')!;
const button = (text: string) => [...document.querySelectorAll('button')].findLast((one) => one.textContent === text)!;
const changes = () => core.waiting().filter((channel) => channel === 'services:update');

const enterName = (name: string) =>
  act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(nameField(), name);
    nameField().dispatchEvent(new Event('input', { bubbles: true }));
  });
async function typeName(name: string) {
  await enterName(name);
  await act(async () => nameField().dispatchEvent(new FocusEvent('focusout', { bubbles: true })));
}

test('a name is saved when its field is left, and comes back when the core refuses it', async () => {
  await open(telegram.id);
  await typeName('   ');
  assert.equal(dialog()!.querySelector('[role=alert]')?.textContent, 'Nama tidak boleh kosong.');
  await typeName(' Telegram ');
  assert.deepEqual([changes(), nameField().value], [[], 'Telegram']);

  await typeName(' Keluarga ');
  const change = core.request('services:update');
  assert.deepEqual(change.args, [telegram.id, { name: 'Keluarga' }]);
  assert.equal(nameField().value, 'Keluarga');
  await act(() => change.fail());
  assert.equal(nameField().value, 'Telegram');
});

test('a name is saved also when Escape closes the dialog over its field', async () => {
  await open(telegram.id);
  nameField().focus();
  await enterName('Keluarga');
  await act(async () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })));
  assert.equal(dialog(), null);
  const change = core.request('services:update');
  assert.deepEqual(change.args, [telegram.id, { name: 'Keluarga' }]);
  await act(() => change.fail()); // or the next test would begin with it
});

test('another service brings its own settings, without what was typed for the first', async () => {
  await open(telegram.id);
  await typeName(' ');
  await open(gmail.id, 'notifications');
  assert.equal(dialog()!.querySelector('[aria-selected=true]')?.textContent, 'Notifikasi');
  assert.equal(nameField().value, 'Gmail');
});

test('opened again, it begins where it was asked to, not where it was left', async () => {
  const tab = () => dialog()!.querySelector('[aria-selected=true]')?.textContent;
  await open(telegram.id);
  const network = [...dialog()!.querySelectorAll<HTMLElement>('[role=tab]')].find(
    (one) => one.textContent === 'Jaringan',
  )!;
  await act(async () => network.focus());
  assert.equal(tab(), 'Jaringan');
  await act(async () => closeServiceSettings());
  await open(telegram.id);
  assert.equal(tab(), 'Umum');
});

test('a service that locks hides its settings, and one that is gone closes them', async () => {
  await open(telegram.id, 'danger');
  await act(async () => useAppStore.setState(({ lock }) => ({ lock: { ...lock, lockedServices: [telegram.id] } })));
  assert.equal(dialog()!.querySelectorAll('[role=tab], input:not([type=password])').length, 0);
  await act(async () => setServicesBase([gmail]));
  assert.deepEqual([dialog(), isDialogOpen('serviceSettings')], [null, false]);
});

test('signing out asks first, and asks again after a failure', async () => {
  await open(telegram.id, 'danger');
  await act(async () => button('Keluar & hapus data').click());
  assert.ok(!core.waiting().includes('services:clearData'));
  await act(async () => button('Keluar & hapus').click());
  await act(() => core.request('services:clearData').fail('EBUSY'));
  assert.equal(useToastStore.getState().toasts.at(-1)?.kind, 'error');
  await act(async () => button('Keluar & hapus').click());
  await act(() => core.request('services:clearData').answer());
  assert.equal(document.querySelector('[role=alertdialog][data-state=open]'), null);
  assert.equal(useToastStore.getState().toasts.at(-1)?.title, 'Data login Telegram dihapus');
});
