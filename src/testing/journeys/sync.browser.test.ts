// A person with two computers makes a sync group on one, and joins it on the other.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { SyncStatus } from '../../shared/online/sync-status';
import type { ServiceInstance } from '../../shared/services/service';
import type { Application } from '../desk/application';
import { invoke, startTwoApplications } from '../desk/two-applications';

const PATIENTLY = { timeout: 60_000, interval: 200 };
const site = (id: string, name: string) => ({
  id,
  type: 'custom',
  name,
  url: 'http://127.0.0.1:9/intranet',
  enabled: false,
});

const servicesOf = (app: Application) => invoke<ServiceInstance[]>(app, 'services:list');
const namesOn = async (app: Application) => (await servicesOf(app)).map(({ name }) => name);

test('services and settings arrive, a later change follows, and a wipe stays at home', {
  timeout: 300_000,
}, async () => {
  const { first, second, rig, stop } = await startTwoApplications(
    { services: [site('custom-aaaaa1', 'Payroll'), site('custom-aaaaa2', 'Intranet')], settings: { theme: 'light' } },
    { services: [site('custom-bbbbb1', 'intranet'), site('custom-bbbbb2', 'Holidays')] },
  );
  onTestFinished(stop);
  const { id: workspaceId } = await invoke<{ id: string }>(first, 'workspaces:add', { name: 'Office' });
  await invoke(first, 'services:update', 'custom-aaaaa2', { workspaceId, ai: { read: true } });

  const { syncCode } = await invoke<{ syncCode: string }>(first, 'sync:create');
  expect(await invoke(second, 'sync:join', syncCode.toLowerCase())).toEqual({ ok: true, syncCode: null });
  expect(await servicesOf(second)).toMatchObject([
    { id: 'custom-aaaaa1', name: 'Payroll' },
    { id: 'custom-bbbbb1', name: 'Intranet', workspaceId, ai: { read: false } },
    { id: 'custom-bbbbb2', name: 'Holidays' },
  ]);
  expect(await invoke(second, 'settings:get')).toMatchObject({ theme: 'light' });
  await expect.poll(() => namesOn(first), PATIENTLY).toEqual(['Payroll', 'Intranet', 'Holidays']);

  await invoke(second, 'services:update', 'custom-bbbbb1', { name: 'Noticeboard' });
  await expect.poll(() => namesOn(first), PATIENTLY).toEqual(['Payroll', 'Noticeboard', 'Holidays']);

  const syncNow = (app: Application) => invoke<SyncStatus>(app, 'sync:now');
  const { remoteVersion } = await syncNow(first);
  await second.restart();
  for (const app of [second, first]) expect(await syncNow(app)).toMatchObject({ error: null, remoteVersion });

  const onHub = readdirSync(rig.folder, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => readFileSync(join(rig.folder, name), 'latin1'));
  expect(onHub.join()).not.toMatch(/Payroll|Noticeboard|Office|intranet/);
  expect(first.log() + second.log()).not.toContain(syncCode.slice(5));

  await invoke(second, 'account:logout', { clearLocalData: true });
  expect([await namesOn(second), (await syncNow(second)).state]).toEqual([[], 'off']);
  expect(await syncNow(first)).toMatchObject({ error: null, remoteVersion });
  expect(rig.faults).toEqual([]);
});
