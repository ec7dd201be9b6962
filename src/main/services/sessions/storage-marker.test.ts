/*
 * Exercises two aids for recovering from a run that did not end in order, the marker file and the
 * re-dating of service worker caches, against real files. Every test works below a temporary root
 * of its own, created before it and deleted after it, so nothing carries over. The marker test
 * plays several starts against one path, where the order of begin and end decides each answer; the
 * cache test builds a folder tree with decoys, then passes what the search found on to the dating.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'vitest';
import { createStorageMarker } from './storage-marker';
import { forceIndexRebuild, serviceWorkerCacheDirs } from './worker-caches';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'marker-'));
});
afterEach(() => rmSync(root, { recursive: true }));

test('a start knows whether the last run ended in order', () => {
  const path = join(root, 'storage-open.json');
  // Each call stands for a new process: the marker keeps nothing in memory, so one start learns of
  // another only through the file.
  const start = () => createStorageMarker({ path });
  const first = start();
  assert.equal(first.begin(), false);
  first.end();
  assert.equal(start().begin(), false);
  assert.equal(start().begin(), true); // the run before was killed
  assert.equal(statSync(path).mode & 0o777, 0o600);

  // A link in the marker's place is looked at itself, not its target, so it does not count as left
  // behind.
  rmSync(path);
  symlinkSync('/etc/hostname', path);
  assert.equal(start().begin(), false);
});

test('has exactly the service worker caches of services rebuilt', () => {
  const partitions = join(root, 'Partitions');
  const outside = join(root, 'outside');
  function addCache(...path: string[]): string {
    const folder = join(...path);
    mkdirSync(join(folder, 'index-dir'), { recursive: true });
    writeFileSync(join(folder, 'index-dir', 'the-real-index'), '');
    return folder;
  }
  const worker = (partition: string) => join(partitions, partition, 'Service Worker');
  const caches = [
    addCache(worker('svc-telegram-00000a'), 'ScriptCache'),
    addCache(worker('svc-telegram-00000a'), 'CacheStorage', 'origin', 'cache1'),
    addCache(worker('svc-telegram-00000a'), 'CacheStorage', 'origin', 'cache2'),
    addCache(worker('svc-gmail-00000b'), 'ScriptCache'),
  ];
  addCache(worker('svc-unknown'), 'ScriptCache');
  addCache(outside, 'Service Worker', 'ScriptCache');
  symlinkSync(outside, join(partitions, 'svc-linked-00000c'));
  // Lacks index-dir, so the search must pass it over.
  mkdirSync(join(worker('svc-gmail-00000b'), 'CacheStorage', 'origin', 'no-cache'), { recursive: true });

  const found = serviceWorkerCacheDirs(partitions);
  assert.deepEqual(found.toSorted(), caches.toSorted());
  const nowMs = 2_000_000_000_000;
  // Five folders go in, but the missing one cannot be dated and is not counted.
  assert.equal(forceIndexRebuild([...found, join(root, 'gone')], nowMs), 4);
  for (const folder of caches) assert.equal(statSync(folder).mtimeMs, nowMs);
  assert.deepEqual(serviceWorkerCacheDirs(join(root, 'nowhere')), []);
  assert.ok(existsSync(outside));
});
