import assert from 'node:assert/strict';
import { beforeEach, test } from 'vitest';
import type { ServiceInstance } from '../../../shared/services/service';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { initialAppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { setActiveBase, setServicesBase } from '../../state/store/services';
import { closeAllDialogs, isDialogOpen, openSettings, useDialogStore } from '../dialogs/dialog-store';
import { createShortcutDeduper, runShortcut } from './run-shortcut';

let core: ReturnType<typeof installManualBridge>;
beforeEach(() => {
  core = installManualBridge();
  useAppStore.setState(initialAppState({ userAgent: '', language: 'id' }, 0), true);
  setServicesBase([
    { id: 'a', enabled: true },
    { id: 'b', enabled: true },
  ] as ServiceInstance[]);
  setActiveBase('a');
  closeAllDialogs();
});

test('one key press that both sides heard runs once', () => {
  const isFirstCopy = createShortcutDeduper();
  const second = { kind: 'switch-service', index: 1 } as const;
  assert.equal(isFirstCopy(second, 'renderer', 1_000), true);
  assert.equal(isFirstCopy({ ...second, index: 2 }, 'main', 1_100), true, 'another place');
  assert.equal(isFirstCopy(second, 'main', 1_100), false);
  assert.equal(isFirstCopy(second, 'main', 1_120), true, 'a second press');
  assert.equal(isFirstCopy(second, 'main', 1_130), true, 'a third one, from the same side');
  assert.equal(isFirstCopy(second, 'renderer', 1_300), true, 'much later');
});

test('behind a dialog nothing moves, but another dialog may take its place', () => {
  openSettings();
  runShortcut({ kind: 'switch-service', index: 1 });
  assert.equal(useAppStore.getState().activeId, 'a');
  runShortcut({ kind: 'palette' });
  assert.deepEqual(Object.keys(useDialogStore.getState().open), ['palette']);
});

test('find opens only over a page that can be searched', () => {
  const isFindOpen = (changes: object) => {
    useDialogStore.setState({ find: { open: false, nonce: 0 } });
    useAppStore.setState(changes);
    runShortcut({ kind: 'find' });
    return useDialogStore.getState().find.open;
  };
  const { lock } = useAppStore.getState();
  assert.equal(isFindOpen({ states: { a: { status: 'loading' } } }), false);
  assert.equal(isFindOpen({ states: { a: { status: 'ready' } } }), true);
  assert.equal(isFindOpen({ lock: { ...lock, lockedServices: ['a'] } }), false);
});

test('a locked application takes no commands', () => {
  const { lock } = useAppStore.getState();
  useAppStore.setState({ lock: { ...lock, locked: true } });
  runShortcut({ kind: 'next-service' });
  runShortcut({ kind: 'settings' });
  assert.deepEqual([core.waiting(), isDialogOpen('settings')], [[], false]);
});
