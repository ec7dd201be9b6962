import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openLocalStores } from '../../../../testing/fixtures/test-sync';
import { nullLogger as log } from '../../../base/logging/logger';
import { createLocalAdapter, SYNC_ADAPTER_OPTIONS } from './local-adapter';

const PROXY = { name: 'Office', type: 'http', host: 'proxy.example', port: 8_080 } as const;

function setup() {
  const folder = mkdtempSync(join(tmpdir(), 'hv-adapter-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const stores = openLocalStores(folder, log);
  return { ...stores, adapter: createLocalAdapter({ ...stores, log, now: Date.now, ...SYNC_ADAPTER_OPTIONS }) };
}

test('a service whose id is taken gets a new one, and has its route from its first moment', async () => {
  const { adapter, registry, network } = setup();
  const [taken, profile] = [registry.add({ type: 'chat' }), await network.create(PROXY)];
  const routes = new Set<unknown>();
  registry.onChange((services) => routes.add(services[1]?.networkProfileId));
  const data = {
    type: 'chat',
    name: 'Second',
    url: 'https://evil.example/',
    muted: true,
    networkProfileId: profile.id,
  };

  const id = await adapter.create('services', data, taken.id);
  expect(registry.list()).toMatchObject([taken, { id, name: 'Second', url: 'https://chat.example/', muted: true }]);
  expect([...routes]).toEqual([profile.id]);
  await expect(adapter.create('services', { ...data, networkProfileId: 'net-000000' })).rejects.toThrow();
});

test.each([
  ['services', { name: 'No type' }, 'invalid_service'],
  ['services', { type: 'of-a-later-version' }, 'unknown_type'],
  ['workspaces', { name: ' ' }, 'invalid_workspace'],
  ['networkProfiles', { ...PROXY, port: 0 }, 'invalid_profile'],
] as const)('one of the %s is refused whole: %j', async (kind, data, code) => {
  await expect(setup().adapter.create(kind, data, 'later-123456')).rejects.toMatchObject({ code });
});

test('one bad field, secret or leaf does not keep the others out', async () => {
  const { adapter, workspaces, network, settings } = setup();
  await adapter.create('workspaces', { name: 'Work', icon: 'no icon', muted: true }, 'ws-123456');
  expect(workspaces.list()).toMatchObject([{ name: 'Work', icon: 'folder', muted: true }]);

  await adapter.create('networkProfiles', { ...PROXY, secrets: { password: 'x'.repeat(1_025) } }, 'net-123456');
  expect(network.list()).toMatchObject([{ id: 'net-123456', hasPassword: false }]);

  const leaves = new Map<string, unknown>([
    ['appearance.accent', 'plaid'],
    ['appearance.sidebarLabels', true],
  ]);
  expect([adapter.applySettings(leaves), settings.get().appearance.sidebarLabels]).toEqual([
    ['appearance.accent'],
    true,
  ]);
});
