// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { ScreenShareStatus, ScreenShareView } from '../../../../shared/sharing/screen-share';
import { hasButton, press, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import { testService } from '../../../../testing/fixtures/test-views';
import { newestToast, useToastStore } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { screenShareResource } from './screen-share-status';
import { ScreenShareTab } from './settings/screen-share-tab';
import { ShareBannerSlot, ShareLockBanners } from './signs/share-banners';

/**
 * Drives the banners, the toasts and the settings tab through one shared resource. A test puts a
 * status into that resource, shows a component, then reads the text, the buttons and the newest
 * toast. The resource and the toast queue live in the module and outlast a test, so tests that
 * look for changes first set a quiet status.
 */
const QUIET: ScreenShareStatus = {
  available: true,
  enabled: true,
  disabledReason: null,
  shares: [],
  pickerOpen: false,
  blocked: [],
};
/**
 * The number makes both ids and the name: 2 gives share-002, meet-000002 and "Meeting 2". Later
 * changes win over these values.
 */
const share = (number: number, changes: Partial<ScreenShareView> = {}): ScreenShareView => ({
  shareId: `share-00${number}`,
  instanceId: `meet-00000${number}`,
  serviceType: 'google-meet',
  serviceName: `Meeting ${number}`,
  frameKind: 'main',
  sourceKind: 'screen',
  sourceLabel: '',
  startedAt: Date.now(),
  ...changes,
});
/**
 * Facts are laid over the quiet status, not over the one before, so whatever is left out goes back
 * to quiet.
 */
const setStatus = (facts: Partial<ScreenShareStatus>) =>
  act(async () => screenShareResource.set({ ...QUIET, ...facts }));
const lastToast = () => newestToast(useToastStore.getState());

test('each share has a line with the way to end it, up to three', async () => {
  await setStatus({});
  const core = await showScreen(ShareBannerSlot);
  await setStatus({ shares: [share(1, { sourceKind: 'service', sourceLabel: 'Documents' })] });
  expect(screenText()).toContain('Meeting 1 is sharing the service Documents');
  expect(screenText()).toContain('Meeting 1 started sharing your screen');
  // The request stays open until it is failed below, so the button is seen in its stopping state
  // first.
  await press('Stop screen sharing in Meeting 1');
  const stop = core.request('screenShare:stop');
  expect([stop.args, hasButton(/^Stop/)]).toEqual([['share-001'], false]);
  await act(() => stop.fail());
  expect(lastToast()?.title).toBe('Screen sharing couldn’t be stopped');

  // Five shares against a limit of three leave two for the last line, and the fourth has no
  // banner.
  await setStatus({ shares: [1, 2, 3, 4, 5].map((number) => share(number)) });
  expect([screenText().includes('Meeting 4 is'), screenText().includes('+2 more shares')]).toEqual([false, true]);
  await setStatus({});
  expect(screenText()).toBe('Screen sharing ended');
});

test('above the lock screen a share can be ended, but has no name', async () => {
  await setStatus({ shares: [share(1)] });
  await showScreen(ShareLockBanners);
  expect([screenText().includes('Your screen is being shared'), screenText().includes('Meeting')]).toEqual([
    true,
    false,
  ]);
  expect(hasButton(/^Stop screen sharing/)).toBe(true);
});

test('a blocked service is told once, and stays listed in the settings', async () => {
  useAppStore.setState({ services: [testService('meet-000001', { name: 'Meetings' })] });
  await setStatus({});
  await showScreen(() => (
    <>
      <ShareBannerSlot />
      <ScreenShareTab />
    </>
  ));
  // Blocked only now, after the quiet status, because the toast comes from comparing two statuses.
  await setStatus({ blocked: ['meet-000001'] });
  const toast = lastToast();
  expect(toast?.title).toBe('Screen sharing blocked for Meetings');
  await setStatus({ blocked: ['meet-000001'], disabledReason: 'server', enabled: false });
  expect(lastToast()?.title).toBe('Screen sharing temporarily turned off');
  expect(screenText()).toContain('Blocked until the app is restarted: Meetings.');
  // The id was already blocked in the status before, so the toast must not be raised again; an
  // unchanged version proves it.
  expect(toast?.version).toBe(useToastStore.getState().toasts.find(({ id }) => id === toast?.id)?.version);
});
