/*
 * Checks the rules by which dialogs replace, cover and outlive one another, directly on the store
 * and without drawing anything. The tests call the open and close functions and compare the keys
 * of `open`, whose order is the order of opening. All tests share the one store, and between them
 * only the open dialogs are cleared, so a test that marks a form as unsaved has to take the mark
 * back itself.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import { setActiveBase, setActiveOptimistic } from '../../state/store/services';
import {
  closeAllDialogs,
  closeFind,
  dialogInput,
  isDialogOpen,
  isStillOpen,
  openAddService,
  openFind,
  openPalette,
  openRemove,
  openServiceSettings,
  openSettings,
  openWorkspaceEditor,
  setSettingsTab,
  setUnsaved,
  useDialogStore,
} from './dialog-store';

const open = () => Object.keys(useDialogStore.getState().open);

beforeEach(closeAllDialogs);

test('a main dialog takes the place of the others, a small one lies on top', () => {
  openPalette();
  openSettings();
  assert.deepEqual(open(), ['settings']);
  openWorkspaceEditor('w1', null, { nested: true });
  assert.deepEqual(open(), ['settings', 'workspaceEditor']);
  // Without `nested` the editor replaces everything, its own earlier opening included, so one
  // entry is left.
  openWorkspaceEditor('w1');
  assert.deepEqual(open(), ['workspaceEditor']);
  openServiceSettings('a');
  openRemove('a');
  assert.deepEqual(open(), ['serviceSettings', 'remove']);
});

test('a half-filled form stays below what opens, until the application locks', () => {
  openAddService('gmail');
  setUnsaved('addService', true);
  const opening = useDialogStore.getState().openings.addService!;
  openSettings();
  openPalette();
  // The palette has replaced the settings, which held nothing unsaved, while the marked form
  // stayed below both.
  assert.deepEqual(open(), ['addService', 'palette']);
  assert.deepEqual([dialogInput('addService'), isStillOpen('addService', opening)], [{ preset: 'gmail' }, true]);
  closeAllDialogs();
  assert.deepEqual(open(), []);
  setUnsaved('addService', false);
});

test('opening again tells a form to start afresh, and what is closed stays as it is', () => {
  openAddService('gmail');
  const opening = useDialogStore.getState().openings.addService!;
  openAddService('gmail');
  // The input is the same, but the opening number has grown by one, so work begun under the old
  // number no longer counts.
  assert.equal(isStillOpen('addService', opening), false);

  closeAllDialogs();
  setSettingsTab('privacy');
  assert.equal(isDialogOpen('settings'), false);
  openFind();
  openSettings();
  assert.equal(useDialogStore.getState().find.open, true);
  closeFind();
  const before = useDialogStore.getState();
  closeFind();
  assert.equal(useDialogStore.getState(), before); // nobody is drawn again
});

test('the find bar is gone as soon as another service is chosen: it would take what is typed there', () => {
  // Sets the starting point, so that choosing `b` is a real change of `activeId`, which is what
  // the store's subscription reacts to.
  setActiveBase('a');
  openFind();
  setActiveOptimistic('b');
  assert.equal(useDialogStore.getState().find.open, false);
});
