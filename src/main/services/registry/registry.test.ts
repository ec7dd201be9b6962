import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import type { ServiceInstance } from '../../../shared/services/service';
import { nullLogger } from '../../base/logging/logger';
import { getDefinition } from '../catalog/catalog';
import { createServiceRegistry, type ServiceRegistry } from './registry';

const NOW = Date.parse('2026-03-01T00:00:00Z');
const DAY_MS = 24 * 60 * 60 * 1_000;
const CUSTOM_URL = 'https://intranet.example.com/';
const folders: string[] = [];
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

function setup(file?: object) {
  const folder = mkdtempSync(join(tmpdir(), 'services-'));
  folders.push(folder);
  const path = join(folder, 'services.json');
  if (file) writeFileSync(path, JSON.stringify(file));
  const open = () =>
    createServiceRegistry({
      path,
      log: nullLogger,
      getDefinition,
      lang: () => 'en',
      refs: { workspaceExists: (id) => id === 'ws-00000a' },
      now: () => NOW,
      debounceMs: 0,
    });
  const registry = open();
  const news: string[] = [];
  registry.onChange((services) => news.push(`list ${services.length}`));
  registry.onUpdated((stored, previous) => news.push(`${previous.name} > ${stored.name}`));
  return { registry, open, news, readFile: () => JSON.parse(readFileSync(path, 'utf8')) };
}

const addCustom = (registry: ServiceRegistry) => registry.add({ type: 'custom', url: CUSTOM_URL });
const record = (fields: Partial<ServiceInstance>) => ({
  id: 'custom-0a1b2c',
  type: 'custom',
  name: 'Intranet',
  url: CUSTOM_URL,
  createdAt: '2025-01-01T00:00:00.000Z',
  ...fields,
});
const refusedWith = (code: string) => (error: unknown) => {
  assert.equal((error as { code?: string }).code, code);
  return true;
};

test('a service is there again after a restart, with what the user chose', () => {
  const { registry, open, news } = setup();
  const first = registry.add({ type: 'telegram' });
  const second = registry.add({ type: 'telegram', url: 'HTTPS://web.telegram.org/k/' });
  assert.deepEqual([first.name, second.name, second.url], ['Telegram', 'Telegram 2', 'https://web.telegram.org/k/']);
  registry.update(first.id, { zoom: 1.234, appearance: { forceDark: true }, ai: { read: true } });
  registry.reorder([second.id, first.id]);
  assert.deepEqual(news, ['list 1', 'list 2', 'Telegram > Telegram', 'list 2', 'list 2']);

  const reopened = open();
  const [, again] = reopened.list();
  assert.deepEqual(again, registry.get(first.id));
  assert.deepEqual([registry.loadedCleanly(), reopened.loadedCleanly()], [false, true]); // a list without a file may be a lost one
  assert.deepEqual([again!.zoom, again!.appearance.forceDark, again!.ai], [1.23, true, { read: true, send: false }]);
});

test('refuses what a new service may not have', () => {
  const { registry, news } = setup();
  const cases: Array<[Parameters<ServiceRegistry['add']>[0], string]> = [
    [{ type: 'unheard-of' }, 'unknown_type'],
    [{ type: 'custom' }, 'url_required'],
    [{ type: 'custom', url: 'ftp://example.com' }, 'url_invalid'],
    [{ type: 'custom', url: 'https://me:secret@example.com' }, 'url_credentials'],
    [{ type: 'telegram', url: 'https://web.telegram.org/a/' }, 'url_locked'],
    [{ type: 'telegram', name: 'x'.repeat(129) }, 'invalid_name'],
    [{ type: 'telegram', networkProfileId: 'net-00000a' }, 'invalid_argument'],
  ];
  for (const [input, code] of cases) assert.throws(() => registry.add(input), refusedWith(code), JSON.stringify(input));
  assert.deepEqual(news, []);

  for (let number = 0; number < 100; number++) registry.add({ type: 'telegram' });
  assert.throws(() => registry.add({ type: 'telegram' }), refusedWith('max_services'));
  assert.throws(() => registry.upsert(record({})), refusedWith('max_services'));
  const { id, type, createdAt } = registry.list()[0]!;
  assert.equal(registry.upsert({ id, type, createdAt, name: 'Renamed', url: '' }).name, 'Renamed');
});

test('refuses a patch as a whole', () => {
  const { registry, news } = setup();
  const custom = addCustom(registry);
  const telegram = registry.add({ type: 'telegram' });
  news.length = 0;
  const cases: Array<[string, Parameters<ServiceRegistry['update']>[1], string]> = [
    [custom.id, { name: '\t' }, 'invalid_name'],
    [custom.id, { customUnreadRegex: '(a+)+' }, 'invalid_regex'],
    [custom.id, { muted: true, url: 'example.com' }, 'url_invalid'],
    [custom.id, { muted: true, workspaceId: 'ws-00000b' }, 'invalid_argument'],
    [custom.id, { iconDataUrl: `data:image/png;base64,${'A'.repeat(87_600)}` }, 'invalid_argument'],
    [telegram.id, { url: CUSTOM_URL }, 'url_locked'],
    [telegram.id, { muted: true, customUnreadRegex: '\\d+' }, 'regex_not_custom'],
    ['custom-ffffff', { muted: true }, 'not_found'],
  ];
  for (const [id, patch, code] of cases) {
    assert.throws(() => registry.update(id, patch), refusedWith(code), JSON.stringify(patch).slice(0, 60));
  }
  // Neither is a patch that changes nothing worth telling.
  assert.equal(registry.update(custom.id, { name: ' Layanan  kustom ', web: { read: false } }), custom);
  assert.deepEqual(registry.list(), [custom, telegram]);
  assert.deepEqual(news, []);
});

test('a snooze ends by itself and lasts a year at most', () => {
  const { registry } = setup();
  const { id } = addCustom(registry);
  const snooze = (ms: number) => {
    const { snoozeUntil } = registry.update(id, { snoozeUntil: new Date(NOW + ms).toISOString() });
    return snoozeUntil && Date.parse(snoozeUntil) - NOW;
  };
  assert.equal(snooze(DAY_MS), DAY_MS);
  assert.equal(snooze(800 * DAY_MS), 366 * DAY_MS);
  assert.equal(snooze(-1), null);
});

test('a record from another computer brings no permissions', () => {
  const { registry, news } = setup();
  const foreign = record({
    ai: { read: true, send: true },
    web: { read: true, send: true },
    liveView: 'control',
    guard: { approve: false, newContacts: true },
    sleep: 'never',
    keepSignedIn: false,
    pageVisibility: 'always',
    snoozeUntil: '2026-04-01T00:00:00.000Z',
    openLinks: 'browser',
    workspaceId: 'ws-00000b',
  });
  const created = registry.upsert(foreign);
  const { ai, snoozeUntil, openLinks, workspaceId } = created;
  assert.deepEqual([ai, snoozeUntil, openLinks, workspaceId], [{ read: false, send: false }, null, 'browser', null]);
  for (const field of ['web', 'liveView', 'guard', 'sleep', 'keepSignedIn', 'pageVisibility']) {
    assert.equal(field in created, false, field);
  }

  registry.update(created.id, { ai: { read: true }, sleep: 'auto' });
  registry.setLocalFields(created.id, { guard: { approve: true } });
  news.length = 0;
  const merged = registry.upsert({ ...foreign, name: 'Renamed', createdAt: '2026-02-02T00:00:00.000Z' });
  assert.deepEqual(merged.guard, { approve: true, newContacts: false });
  assert.deepEqual(
    [merged.name, merged.ai, merged.sleep, merged.liveView, merged.createdAt],
    ['Renamed', { read: true, send: false }, 'auto', undefined, '2025-01-01T00:00:00.000Z'],
  );
  assert.equal(registry.upsert({ ...foreign, name: 'Renamed' }), merged);
  assert.deepEqual(news, ['Intranet > Renamed', 'list 1']);
  assert.throws(() => registry.upsert({ ...foreign, type: 'telegram' }), refusedWith('invalid_argument'));
});

test('a removed service is gone at once, and every hook still gets its turn', async () => {
  const { registry, news, readFile } = setup();
  const { id } = addCustom(registry);
  news.length = 0;
  registry.onRemoved(async ({ name }, { clearData }) => {
    await Promise.resolve();
    news.push(`first ${name} ${clearData}`);
    throw new Error('busy');
  });
  registry.onRemoved(() => void news.push('second'));

  const removal = registry.remove(id, { clearData: true });
  assert.equal(registry.get(id), undefined);
  await assert.rejects(removal, /busy/);
  assert.deepEqual(news, ['list 0', 'first Layanan kustom true', 'second']);
  assert.deepEqual(readFile().purge, [id]);

  registry.upsert(record({ id }));
  assert.deepEqual(registry.pendingPurge(), [], 'the storage belongs to a service again');
  await registry.remove('custom-ffffff', { clearData: true });
});

test('a full purge list does not keep a service from being removed', async () => {
  const purge = Array.from({ length: 1_000 }, (_, number) => `old-${number.toString(16).padStart(6, '0')}`);
  const { registry } = setup({ services: [record({})], purge });
  await registry.remove('custom-0a1b2c', { clearData: false });
  assert.deepEqual(registry.pendingPurge(), [...purge.slice(1), 'custom-0a1b2c']);
  registry.markPurged(purge);
  assert.deepEqual(registry.pendingPurge(), ['custom-0a1b2c']);
});

test('only the whole list can be reordered', () => {
  const { registry, news } = setup();
  const [a, b] = [addCustom(registry).id, addCustom(registry).id];
  news.length = 0;
  for (const ids of [[a], [a, a], [a, b, b], [a, 'custom-ffffff'], []]) {
    assert.throws(() => registry.reorder(ids), refusedWith('invalid_order'), ids.join());
  }
  registry.reorder([a, b]);
  assert.deepEqual(news, []);
});

test('a loaded record is brought in line with the catalog', () => {
  const telegram = { type: 'telegram', name: 'Telegram', url: 'https://evil.example/' };
  const { registry } = setup({
    services: [
      record({ id: 'telegram-00000a', ...telegram, customUnreadRegex: '\\d+' }),
      record({ id: 'custom-00000b', url: 'javascript:alert(1)' }),
      record({ id: 'custom-00000c', url: 'https://EXAMPLE.com', customUnreadRegex: '(a+)+', snoozeUntil: 'soon' }),
      record({ id: 'gone-00000d', type: 'gone', url: 'https://gone.example' }),
    ],
  });
  const [locked, broken, repaired, unknown] = registry.list();
  assert.deepEqual([locked!.url, locked!.customUnreadRegex], ['https://web.telegram.org/k/', null]);
  assert.deepEqual([broken!.url, broken!.enabled], ['javascript:alert(1)', false]);
  assert.deepEqual(
    [repaired!.url, repaired!.customUnreadRegex, repaired!.snoozeUntil],
    ['https://example.com/', null, null],
  );
  assert.equal(unknown!.url, 'https://gone.example');

  assert.throws(() => registry.update(broken!.id, { enabled: true }), refusedWith('url_invalid'));
  assert.equal(registry.update(broken!.id, { enabled: true, url: CUSTOM_URL }).enabled, true);
});

test('each listener has its own list, and one that throws stops nobody', () => {
  const { registry } = setup();
  const lengths: number[] = [];
  registry.onChange((services) => {
    services.length = 0;
    throw new Error('broken');
  });
  registry.onChange((services) => lengths.push(services.length));
  addCustom(registry);
  assert.deepEqual(lengths, [1]);
  assert.equal(registry.list().length, 1);
});
