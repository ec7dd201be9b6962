// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { CallView } from '../../../../shared/sharing/call-status';
import { hasButton, press, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import { sampleCall } from '../../../../testing/played-core/call-samples';
import { sampleTeamStatus } from '../../../../testing/played-core/team-samples';
import { newestToast, useToastStore } from '../../../logic/toasts/toast-queue';
import { callsResource } from '../../../state/live-resources/calls-status';
import { teamStatusResource } from '../../../state/live-resources/team-status';
import { useAppStore } from '../../../state/store/app-store';
import { getCallsTranslator } from './calls-translator';
import {
  buildDeviceLists,
  deviceChoiceFromValue,
  deviceOptions,
  deviceSelectValue,
} from './settings/devices/device-lists';
import { loadMediaPermissions } from './settings/permissions/media-permissions';
import { MediaPermissionsSection } from './settings/permissions/media-permissions-section';
import { CallsBannerRegion } from './signs/call-banners';
import { CallsTitlebarChip } from './signs/calls-titlebar-chip';

const setCalls = (...calls: CallView[]) =>
  act(async () => callsResource.set({ available: true, enabled: true, calls }));
const rings = (n: number, changes: Partial<CallView> = {}) =>
  sampleCall({ id: `call-000${n}`, instanceId: `service-${n}`, serviceName: `Service ${n}`, since: n, ...changes });
const lastToast = () => newestToast(useToastStore.getState());

test('banners for calls elsewhere; each is announced once, and hidden for good', async () => {
  await setCalls(rings(1));
  const core = await showScreen(CallsBannerRegion);
  expect(screenText()).toBe('Incoming voice call · Service 1Open');
  await act(async () => useAppStore.setState({ activeId: 'service-1' }));
  expect(screenText()).toBe('');
  const panel = { teamId: 'Toko', view: 'inbox', state: 'ready', deviceId: 'desk', account: 'Pesanan' } as const;
  await act(async () => teamStatusResource.set(sampleTeamStatus({ panel }))); // lies over the service
  expect(screenText()).toBe('Incoming voice call · Service 1Open');
  await act(async () => teamStatusResource.set(sampleTeamStatus()));

  await setCalls(rings(1), rings(2, { caller: 'Ana' }), rings(3), rings(4, { kind: 'video' }));
  expect(screenText()).toMatch(/^Incoming call in Service 2 from Ana.*Service 2 · Ana.*Service 3.*\+1 more call$/);
  await press('Hide the call notice from Service 3');
  expect(screenText()).toMatch(/Service 2 .*Incoming video call · Service 4Open$/);

  await press('Open Service 4 to answer');
  const request = core.request('calls:open');
  expect(request.args).toEqual(['service-4']);
  await act(() => request.fail());
  expect(lastToast()?.title).toBe('Service 4 couldn’t be opened');
});

test('the chip leads back to a call, and counts several', async () => {
  await showScreen(CallsTitlebarChip);
  const since = Date.now() - 65_000;
  await setCalls(rings(1), rings(2, { state: 'active', since }));
  expect(hasButton(/^In a call in Service 2, 1:0[5-7]\. Open Service 2$/)).toBe(true);
  await setCalls(rings(1, { state: 'active', since }), rings(2, { state: 'active', since }));
  expect(hasButton('2 calls in progress. Open menu')).toBe(true);
});

test('a device that is not there stays chosen, and nameless ones cannot be chosen', () => {
  const named = buildDeviceLists([
    { kind: 'audioInput', label: ' Headset ' },
    { kind: 'audioInput', label: 'Headset' },
    { kind: 'videoInput', label: 'Webcam' },
  ]);
  expect([named.labels.audioInput, named.counts.audioInput, named.labeled]).toEqual([['Headset'], 2, true]);
  expect(buildDeviceLists([{ kind: 'audioInput', label: '' }]).labeled).toBe(false);
  expect(buildDeviceLists([]).labeled).toBe(false);

  const [labels, gone] = [named.labels.audioInput, { label: 'Old one' }];
  const options = deviceOptions(labels, gone, getCallsTranslator());
  expect(options.map(({ value }) => value)).toEqual(['system', 'd:0', 'missing']);
  expect([deviceSelectValue(labels, gone), deviceSelectValue(labels, { label: 'Headset' })]).toEqual([
    'missing',
    'd:0',
  ]);
  const choices = ['missing', 'system', 'd:0', 'd:7'].map((value) => deviceChoiceFromValue(labels, value));
  expect(choices).toEqual([undefined, null, { label: 'Headset' }, undefined]);
});

test('a permission goes at once, but one in use only after a question', async () => {
  const core = await showScreen(MediaPermissionsSection);
  const entry = { serviceType: 'whatsapp', audio: true, video: true, grantedAt: null, inUse: false };
  const list = async () => {
    const request = core.request('media:permissions:list');
    await act(() =>
      request.answer([
        { ...entry, instanceId: 'a', serviceName: 'Chat' },
        { ...entry, instanceId: 'b', serviceName: 'Meet', inUse: true },
      ]),
    );
  };
  await act(async () => void loadMediaPermissions());
  await list();
  await press('Revoke camera permission for Chat');
  const revoke = core.request('media:permissions:revoke');
  expect(revoke.args).toEqual(['a', 'video']);
  await act(() => revoke.answer({ revoked: 1, stillInUse: false }));
  expect(lastToast()?.title).toBe('1 permission revoked');
  await list();

  await press('Revoke microphone permission for Meet');
  expect(screenText()).toContain('Meet is using a device');
  await act(async () => document.querySelector<HTMLElement>('[role=alertdialog] [role=checkbox]')!.click());
  await press('Revoke & reload');
  expect(core.request('media:permissions:revoke').args).toEqual(['b', 'audio', { reload: true }]);
});
