// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { getOverlayCoordinator, installOverlayCoordinator, snapshotOwner, snapshots } from './overlay';

test('a picture belongs to the service that was open when it was taken', async () => {
  let activeId = 'a';
  let answer = (_: { snapshot: string }) => {};
  installOverlayCoordinator({
    setOverlay: () => new Promise((resolve) => (answer = resolve)),
    activeId: () => activeId,
    prefetch: () => {},
    onError: () => {},
  });
  getOverlayCoordinator().acquire('plain');
  activeId = 'b'; // a click on another service, while its tooltip waits for the picture
  answer({ snapshot: 'page of a' });
  await new Promise((resolve) => setTimeout(resolve));
  assert.deepEqual([snapshotOwner(), snapshots.get('a'), snapshots.get('b')], ['a', 'page of a', null]);
});
