// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import type { UpdateStatus } from '../../../../shared/online/update-status';
import { hasButton, press, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import { toast, useToastStore } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { RemoteUpdatePrompt } from './dashboard-request';
import { UpdateReadyToast } from './ready-toast';
import { ReleaseNotesDialog } from './release-notes-dialog';
import { UpdateBanners } from './update-banners';
import { UpdatesSettingsPage } from './updates-page';

const READY = { state: 'downloaded', version: '0.6.0', progress: null, error: null, disabledReason: null } as const;
/**
 * Replaces the whole update with READY plus the changes, so nothing from an earlier call lingers:
 * after `setUpdate({ snoozedUntil })` there is no remoteRequest. The async act lets the effects of
 * the change run before the test goes on.
 */
const setUpdate = (changes: Partial<UpdateStatus> = {}) =>
  act(async () => useAppStore.setState({ update: { ...READY, ...changes } }));
const requestAt = (requestedAt: string, changes = {}) => ({
  remoteRequest: { install: 'ask' as const, requestedAt, countdownUntil: null, ...changes },
});
/**
 * Lets one real second pass inside act, so that timers of the shown component that are due by
 * then, and the renders they cause, are done before the next step.
 */
const armed = () => act(() => new Promise((done) => setTimeout(done, 1_000)));

test('a request of the dashboard is asked once, and comes back when the restart fails', async () => {
  const core = await showScreen(RemoteUpdatePrompt);
  await setUpdate(requestAt('first'));
  assert.match(screenText(), /The dashboard requested an update to 0\.6\.0/);
  await press('Later');
  assert.deepEqual(core.request('updates:remoteRespond').args, ['later']);
  assert.equal(hasButton('Restart now'), false);

  // Only requestedAt differs from the request answered with "Later", and that has to be enough for
  // the prompt to ask again.
  await setUpdate(requestAt('second'));
  await armed();
  await press('Restart now');
  const request = core.request('updates:remoteRespond');
  assert.deepEqual(request.args, ['install']);
  // The answer is failed by hand, after which the button must be offered once more.
  await act(() => request.fail());
  await armed();
  assert.equal(hasButton('Restart now'), true);
});

test('a countdown can be stopped', async () => {
  const core = await showScreen(UpdateBanners);
  // The text is matched with 30 or 29 seconds, because the clock moves on between this line and
  // the render.
  const countdownUntil = new Date(Date.now() + 30_000).toISOString();
  await setUpdate(requestAt('third', { install: 'when_idle', countdownUntil }));
  assert.match(screenText(), /^Update 0\.6\.0 installs in (30|29) s/);
  await press('Cancel the automatic installation of update 0.6.0');
  assert.deepEqual(core.request('updates:remoteRespond').args, ['cancel']);
});

test('a version that becomes ready is told of, but not one that already was', async () => {
  toast.dismiss();
  // Version 0.6.0 is ready before the toast component is mounted, so it must stay silent. Version
  // 0.7.0 arrives while it is mounted and is told of, although notifiedVersion already names it.
  await setUpdate({ notifiedVersion: '0.6.0' });
  await showScreen(UpdateReadyToast);
  const titles = () => useToastStore.getState().toasts.map(({ title }) => title);
  assert.deepEqual(titles(), []);
  await setUpdate({ version: '0.7.0', notifiedVersion: '0.7.0' });
  assert.deepEqual(titles(), ['Version 0.7.0 is ready to install']);
});

test('the settings lead to the notes of the running version', async () => {
  await showScreen(() => (
    <>
      <UpdatesSettingsPage />
      <ReleaseNotesDialog />
    </>
  ));
  // The running version differs from the 0.6.0 that is ready, so the test would fail if the link
  // took its version from the update.
  await act(async () => useAppStore.setState(({ appInfo }) => ({ appInfo: { ...appInfo, version: '0.5.6' } })));
  await setUpdate({ snoozedUntil: new Date(Date.now() + 3_600_000).toISOString() });
  assert.match(screenText(), /Update reminder snoozed until/);
  await press('See the release notes for 0.5.6');
  assert.match(screenText(), /What's new in 0\.5\.6/);
});
