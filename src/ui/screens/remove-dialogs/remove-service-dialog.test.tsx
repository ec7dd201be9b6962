// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { service } from '../../../testing/played-core/scenes';
import { isDialogOpen, openRemove, useDialogStore } from '../../logic/dialogs/dialog-store';
import { useToastStore } from '../../logic/toasts/toast-queue';
import { useAppStore } from '../../state/store/app-store';
import { setServicesBase } from '../../state/store/services';
import { RemoveServiceDialog } from './remove-service-dialog';

// React expects this flag wherever act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const telegram = service('telegram', 1);
let core: ReturnType<typeof installManualBridge>;
let root: Root;
// The dialog is mounted before it is asked to open, each in its own act, so that effects have run
// before a test looks at the page.
beforeEach(async () => {
  core = installManualBridge();
  setServicesBase([telegram]);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<RemoveServiceDialog />));
  await act(async () => openRemove(telegram.id));
});
afterEach(() => act(async () => root.unmount()));

/**
 * Asks for the open state too, since a dialog that is closing may still be in the document.
 */
const question = () => document.querySelector('[role=alertdialog][data-state=open]');
/**
 * Takes the last button as the one that confirms, so a change in the order of the buttons breaks
 * these tests.
 */
const confirm = () => act(async () => [...question()!.querySelectorAll('button')].at(-1)!.click());
const lastToast = () => useToastStore.getState().toasts.at(-1);

test('a refusal brings the service and the question back', async () => {
  await confirm();
  // The core has not answered yet, but the service is already off the shown list and the question
  // has closed with it.
  assert.deepEqual([question(), useAppStore.getState().services], [null, []]);
  await act(() => core.request('services:remove').fail());
  assert.match(question()!.textContent, /Telegram/);
  assert.equal(lastToast()?.kind, 'error');
});

test('a service that is gone is gone, even if its data could not be cleared', async () => {
  await confirm();
  // Once the base list has lost the service, a later failure has nothing to bring back. The
  // question stays shut and the toast is a warning instead of an error.
  await act(async () => setServicesBase([])); // what the core tells before it clears the data
  await act(() => core.request('services:remove').fail('EBUSY'));
  assert.deepEqual([question(), isDialogOpen('remove')], [null, false]);
  assert.equal(lastToast()?.kind, 'warning');
});

test('whoever syncs is told that the sign-in goes on all computers', async () => {
  assert.doesNotMatch(question()!.textContent, /komputer lain/);
  // Sync is switched on while the question is open, so this also checks that the text follows the
  // store.
  await act(async () => useAppStore.setState({ sync: { enabled: true } as never }));
  assert.match(question()!.textContent, /komputer lain yang tersinkron/);
});

test('a locked service is not asked about: its settings want the PIN first', async () => {
  // The lock arrives with the question already open. The dialog must then give up its own input
  // and open the settings at the part for removal.
  await act(async () => useAppStore.setState(({ lock }) => ({ lock: { ...lock, lockedServices: [telegram.id] } })));
  const { remove, serviceSettings } = useDialogStore.getState().open;
  assert.deepEqual([question(), remove, serviceSettings], [null, undefined, { id: telegram.id, focus: 'danger' }]);
});
