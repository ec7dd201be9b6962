// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { installManualBridge } from '../../../../testing/fixtures/manual-bridge';
import { PortalButton } from './portal-button';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test('who clicks again while the address is on its way gets no second page', async () => {
  const core = installManualBridge();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  await act(async () => root.render(<PortalButton page="security">Account security</PortalButton>));
  for (let click = 0; click < 2; click++) await act(async () => document.querySelector('button')!.click());
  expect(core.waiting()).toEqual(['account:openPortal']);
  await act(async () => root.unmount());
});
