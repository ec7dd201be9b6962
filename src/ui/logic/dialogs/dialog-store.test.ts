import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import { DIALOG_LOADERS } from '../../boot/lists/dialog-loaders';
import { DIALOG_KINDS } from './dialog-kinds';
import {
  closeAllDialogs,
  closeFind,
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

const open = () => {
  const state = useDialogStore.getState();
  const names = ['palette', 'serviceSettings', 'settings', 'removeId', 'tasks', 'downloads'] as const;
  return [
    ...names.filter((name) => state[name]),
    ...(['addService', 'workspaceEditor'] as const).filter((name) => state[name].open),
  ];
};

for (const kind of DIALOG_KINDS) DIALOG_LOADERS[kind] ??= async () => () => null;
beforeEach(closeAllDialogs);

test('a main dialog takes the place of the others, a small one lies on top', () => {
  openPalette();
  openSettings();
  assert.deepEqual(open(), ['settings']);
  openWorkspaceEditor('w1', null, { nested: true });
  assert.deepEqual(open(), ['settings', 'workspaceEditor']);
  openWorkspaceEditor('w1');
  assert.deepEqual(open(), ['workspaceEditor']);
  openServiceSettings('a');
  openRemove('a');
  assert.deepEqual(open(), ['serviceSettings', 'removeId']);
});

test('a half-filled form stays below what opens, until the application locks', () => {
  openAddService('gmail');
  setUnsaved('addService', true);
  const { addService } = useDialogStore.getState();
  openSettings();
  openPalette();
  assert.deepEqual(open(), ['palette', 'addService']);
  assert.equal(useDialogStore.getState().addService, addService);
  closeAllDialogs();
  assert.deepEqual(open(), []);
  setUnsaved('addService', false);
});

test('opening again tells a form to start afresh, and what is closed stays as it is', () => {
  openAddService('gmail');
  const { nonce } = useDialogStore.getState().addService;
  openAddService('gmail');
  assert.equal(useDialogStore.getState().addService.nonce, nonce + 1);

  closeAllDialogs();
  setSettingsTab('privacy');
  assert.equal(useDialogStore.getState().settings, null);
  openFind();
  openSettings();
  assert.equal(useDialogStore.getState().find.open, true);
  closeFind();
  const before = useDialogStore.getState();
  closeFind();
  assert.equal(useDialogStore.getState(), before); // nobody is drawn again
});
