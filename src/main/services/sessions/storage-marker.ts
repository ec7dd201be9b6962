// A file that exists while service storage is open. Finding it at a start means that the last run did not end in order.
import { lstatSync, rmSync } from 'node:fs';
import { writeAtomic } from '../../base/storage/atomic-write';

export const STORAGE_MARKER_FILE = 'storage-open.json';

export type StorageMarkerDeps = { path: string; now?: () => number };

export function createStorageMarker({ path, now = Date.now }: StorageMarkerDeps) {
  function wasLeftBehind(): boolean {
    try {
      return lstatSync(path).isFile();
    } catch {
      return false;
    }
  }

  return Object.freeze({
    /** Answers whether the last run left its marker behind, and leaves this run's. */
    begin(): boolean {
      const isLeft = wasLeftBehind();
      try {
        writeAtomic(path, JSON.stringify({ startedAt: new Date(now()).toISOString() }));
      } catch {
        // Without a marker the next start only misses a repair.
      }
      return isLeft;
    },

    /** The very last step before the process ends: what comes later would go unnoticed. */
    end(): void {
      try {
        rmSync(path, { force: true });
      } catch {
        // The next start repairs once too often.
      }
    },
  });
}
