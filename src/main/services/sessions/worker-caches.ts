// Has the browser rebuild the indexes of service worker caches. After a crash an index may name files that are gone, and
// a site that keeps its own program there would not start any more.
import { lstatSync, lutimesSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { INSTANCE_ID_PATTERN } from '../../../shared/base/identifiers';

const PARTITION_PREFIX = 'svc-';

// Links are never followed: only folders that really lie in a partition are touched.
function look(path: string) {
  try {
    return lstatSync(path);
  } catch {
    return null;
  }
}
const isFolder = (path: string) => look(path)?.isDirectory() ?? false;

function foldersIn(folder: string): string[] {
  if (!isFolder(folder)) return [];
  try {
    return readdirSync(folder)
      .map((name) => join(folder, name))
      .filter(isFolder);
  } catch {
    return [];
  }
}

function isCache(folder: string): boolean {
  const index = join(folder, 'index-dir');
  return isFolder(folder) && isFolder(index) && (look(join(index, 'the-real-index'))?.isFile() ?? false);
}

const isPartition = (name: string) =>
  name.startsWith(PARTITION_PREFIX) && INSTANCE_ID_PATTERN.test(name.slice(PARTITION_PREFIX.length));

/** The caches of all services, below the folder that holds their partitions. */
export function serviceWorkerCacheDirs(partitionsFolder: string): string[] {
  const workerFolders = foldersIn(partitionsFolder)
    .filter((path) => isPartition(basename(path)))
    .map((path) => join(path, 'Service Worker'))
    .filter(isFolder);
  return workerFolders.flatMap((folder) => {
    const stored = foldersIn(join(folder, 'CacheStorage')).flatMap(foldersIn);
    return [join(folder, 'ScriptCache'), ...stored].filter(isCache);
  });
}

/** An index that is older than its folder is built anew. Answers how many folders were dated. */
export function forceIndexRebuild(folders: readonly string[], nowMs: number): number {
  const time = new Date(nowMs);
  return folders.filter((folder) => {
    try {
      lutimesSync(folder, time, time);
      return true;
    } catch {
      return false;
    }
  }).length;
}
