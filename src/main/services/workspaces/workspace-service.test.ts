import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import { WORKSPACE_PALETTE } from '../../../shared/services/workspace';
import { nullLogger } from '../../base/logging/logger';
import { createSettingsService } from '../../base/settings/settings-service';
import { getDefinition } from '../catalog/catalog';
import { createServiceRegistry } from '../registry/registry';
import { createWorkspaceService, type WorkspaceService } from './workspace-service';

const folders: string[] = [];
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

function setup(file?: object) {
  const folder = mkdtempSync(join(tmpdir(), 'workspaces-'));
  folders.push(folder);
  const path = join(folder, 'workspaces.json');
  if (file) writeFileSync(path, JSON.stringify(file));
  const common = { log: nullLogger, lang: () => 'en' as const, debounceMs: 0 };
  const settings = createSettingsService({ ...common, path: join(folder, 'settings.json') });
  const services = createServiceRegistry({
    ...common,
    path: join(folder, 'services.json'),
    getDefinition,
    refs: { workspaceExists: (id) => workspaces.get(id) !== undefined },
  });
  let shown: string | null = null;
  const open = () =>
    createWorkspaceService({
      ...common,
      path,
      settings,
      services,
      activeService: () => shown,
      activateService: (id) => {
        shown = id;
      },
    });
  const workspaces: WorkspaceService = open();
  const news: unknown[] = [];
  workspaces.onActiveChange((id) => news.push(id));
  return { workspaces, settings, services, open, news, shown: () => shown };
}

const refusedWith = (text: RegExp) => (error: Error) => {
  assert.match(error.message, text);
  return true;
};

test('a workspace is there again after a restart, and each has a colour of its own', () => {
  const { workspaces, open } = setup();
  const { id } = workspaces.add({ name: ' Toko\nAyu ', color: '#3B82F6' });
  for (let number = 0; number < 9; number++) workspaces.add({ name: 'x' });
  assert.deepEqual(new Set(workspaces.list().map(({ color }) => color)), new Set(WORKSPACE_PALETTE));
  assert.equal(workspaces.add({ name: 'x' }).color, WORKSPACE_PALETTE[0]);
  workspaces.update(id, { icon: '🛒', muted: true });
  assert.deepEqual(open().list(), workspaces.list());
  assert.deepEqual([workspaces.get(id)!.name, workspaces.get(id)!.icon], ['Toko Ayu', '🛒']);
});

test('refuses what a workspace may not be', () => {
  const { workspaces } = setup();
  const { id } = workspaces.add({ name: 'x' });
  const cases: Array<[() => unknown, RegExp]> = [
    [() => workspaces.add({ name: ' \t' }), /1–64/],
    [() => workspaces.add({ name: '😀'.repeat(65) }), /1–64/],
    [() => workspaces.update(id, { icon: '🛒🛒' }), /icon/],
    [() => workspaces.update(id, { color: '#abc' }), /color/],
    [() => workspaces.update('ws-ffffff', {}), /not found/],
    [() => workspaces.activate('ws-ffffff'), /not found/],
    [() => workspaces.reorder([id, id]), /order/],
    [() => workspaces.remove('ws-ffffff', { moveServicesTo: 'ws-eeeeee' }), /target/],
    [() => workspaces.remove(id, { moveServicesTo: id }), /target/],
  ];
  for (const [act, text] of cases) assert.throws(act, refusedWith(text), String(text));
  for (let number = 1; number < 50; number++) workspaces.add({ name: '😀'.repeat(64) });
  assert.throws(() => workspaces.add({ name: 'x' }), refusedWith(/50/));
});

test('the services of a removed workspace move, and nothing stays active that is gone', () => {
  const { workspaces, services, settings, news } = setup();
  const [from, to] = [workspaces.add({ name: 'from' }).id, workspaces.add({ name: 'to' }).id];
  const { id } = services.add({ type: 'telegram' });
  services.update(id, { workspaceId: from });
  workspaces.activate(from);
  workspaces.remove(from, { moveServicesTo: to });
  assert.equal(services.get(id)!.workspaceId, to);
  assert.equal(settings.get().workspaces.activeId, null);
  workspaces.remove(to, { moveServicesTo: null });
  assert.equal(services.get(id)!.workspaceId, null);
  assert.deepEqual(news, [from, null]);
});

test('opening a workspace shows one of its services', () => {
  const { workspaces, services, settings, news, shown } = setup();
  const { id } = workspaces.add({ name: 'x' });
  const service = services.add({ type: 'telegram' });
  services.update(service.id, { workspaceId: id });
  workspaces.activate(id);
  assert.equal(shown(), service.id);
  workspaces.activate(null);
  assert.equal(shown(), service.id);

  settings.update({ workspaces: { activeId: 'ws-ffffff' } }); // as a synced setting may
  assert.equal(workspaces.active(), null);
  settings.update({ workspaces: { activeId: id } });
  assert.deepEqual(news, [id, null, id]);
});

test('takes over a record from elsewhere, but only exact values', () => {
  const { workspaces } = setup();
  const foreign = { id: 'ws-00000a', name: 'x', icon: 'folder', color: '#ABCDEF', muted: 'yes', createdAt: '2025' };
  const stored = workspaces.upsert(foreign);
  assert.deepEqual(stored, { ...foreign, color: '#abcdef', muted: false });
  assert.equal(workspaces.upsert(foreign), stored);
  assert.throws(() => workspaces.upsert({ ...foreign, id: '../x' }), refusedWith(/id/));
});

test('a damaged file keeps its good workspaces', () => {
  const good = { id: 'ws-00000a', name: 'Good', icon: 'folder', color: '#abcdef', createdAt: '2025' };
  const { workspaces } = setup({ workspaces: [{ ...good, icon: 'No Icon' }, good, { ...good, name: 'Twice' }, 5] });
  assert.deepEqual(
    workspaces.list().map(({ name }) => name),
    ['Good'],
  );
  assert.equal(workspaces.loadProblem(), 'repaired');
});
