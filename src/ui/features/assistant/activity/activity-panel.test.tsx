// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test, vi } from 'vitest';
import { showScreen } from '../../../../testing/fixtures/shown-screen';
import { closeActivity, openActivity } from '../../../logic/dialogs/dialog-store';
import { sidebarMetrics } from '../../../logic/theme/sidebar-metrics';
import { SidebarBottom } from '../../../shell/sidebar/sidebar-buttons';
import { ActivityPanel } from './activity-panel';

/**
 * The sidebar is drawn along with the panel because its activity button is where the focus has to
 * end up.
 */
const Window = () => (
  <>
    <SidebarBottom metrics={sidebarMetrics({ compact: false, density: 'comfortable', labels: false })} />
    <ActivityPanel />
  </>
);

// The toast is a plain button that has the focus when the panel opens and is removed before it
// closes, so the place to return to no longer exists.
test('the keyboard goes on at the sidebar when the toast that led here is gone', async () => {
  await showScreen(Window);
  const toast = document.body.appendChild(document.createElement('button'));
  toast.focus();
  await act(async () => openActivity());
  toast.remove();
  await act(async () => closeActivity());
  // Polled, as the focus may move only after the closing has been drawn.
  await vi.waitFor(() => assert.equal(document.activeElement?.getAttribute('aria-label'), 'AI activity'));
});
