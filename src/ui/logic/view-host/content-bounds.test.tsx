// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { test } from 'vitest';
import { installManualBridge } from '../../../testing/fixtures/manual-bridge';
import { useBoundsBehindLock, useContentBounds } from './content-bounds';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const area = document.createElement('main');
area.getBoundingClientRect = () => new DOMRect(72, 84, innerWidth - 78, innerHeight - 90);

function Page({ isLocked }: { isLocked: boolean }) {
  useBoundsBehindLock(isLocked);
  useContentBounds(isLocked ? null : area, 'a');
  return null;
}

test('behind a lock the core hears of the room that a service will have, also after a new size', async () => {
  const { notices } = installManualBridge();
  const root = createRoot(document.createElement('div'));
  const show = (isLocked: boolean) => act(async () => root.render(<Page isLocked={isLocked} />));
  await show(true);
  assert.deepEqual(notices, [], 'nobody knows it before the first unlock');
  await show(false);
  await show(true);
  Object.assign(window, { innerWidth: 1_600, innerHeight: 1_000 });
  window.dispatchEvent(new Event('resize'));
  assert.deepEqual(notices.at(-1), ['view:bounds', { x: 72, y: 84, width: 1_522, height: 910 }]);
  await act(async () => root.unmount());
});
