// How many sends were not confirmed when a chat ended. The next one tells the user that they are lost.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { errorCodeOf, makeChatFolder, readSmallFile } from '../data/chat-folder';

/**
 * Counts the sends of the run at hand, while the lost count below gathers what earlier runs left
 * and the user has not acknowledged. Both are decimal text in the chat's folder.
 */
const UNSENT_FILE = 'unsent.count';
const LOST_FILE = 'lost.count';
const MAX_FILE_BYTES = 32;
const MAX_COUNT = 100_000;

/**
 * A file that can't be read, is empty or holds no positive number counts as 0, so a damaged count
 * doesn't throw. The text '250000' gives 100000 and '-3' gives 0.
 */
function readCount(path: string): number {
  const text = attempt(
    () => readSmallFile(path, MAX_FILE_BYTES)?.toString() ?? '',
    () => '',
  );
  const count = Number.parseInt(text.trim(), 10);
  return Number.isSafeInteger(count) && count > 0 ? Math.min(count, MAX_COUNT) : 0;
}

/**
 * Zero is stored as the absence of the file, and `force` keeps the removal of a missing file from
 * being an error.
 */
function writeCount(folder: string, name: string, count: number) {
  const path = join(folder, name);
  if (count === 0) {
    rmSync(path, { force: true });
    return;
  }
  makeChatFolder(folder);
  writeAtomic(path, String(count));
}

/** Writes only when the number changes. */
export function createUnsentCount(folder: string, log: Logger) {
  // No real count is -1, so the first call gets past the comparison even with 0, and then removes
  // a leftover file.
  let written = -1;
  return (count: number) => {
    if (count === written) return;
    // Set before the write, so a failed write is tried again only once the count changes.
    written = count;
    attempt(
      () => writeCount(folder, UNSENT_FILE, count),
      (error) => log.warn('angka kiriman HV Chat yang belum pasti gagal disimpan', { err: errorCodeOf(error) }),
    );
  };
}

export function removeUnsentCount(folder: string, log: Logger) {
  attempt(
    () => writeCount(folder, UNSENT_FILE, 0),
    (error) => log.warn('angka kiriman HV Chat yang belum pasti gagal dihapus', { err: errorCodeOf(error) }),
  );
}

/** What an earlier run left unconfirmed joins what the user has not been told of yet. */
export function takeLostCount(folder: string, log: Logger): number {
  const total = Math.min(readCount(join(folder, LOST_FILE)) + readCount(join(folder, UNSENT_FILE)), MAX_COUNT);
  attempt(
    () => {
      // The total is written before the unsent file is removed: if this write throws, the old
      // count stays. With 2 lost and 3 unsent, 5 is written.
      if (total > 0) writeCount(folder, LOST_FILE, total);
      writeCount(folder, UNSENT_FILE, 0);
    },
    (error) => log.warn('angka kiriman HV Chat yang hilang gagal dipindah', { err: errorCodeOf(error) }),
  );
  return total;
}

export function removeLostCount(folder: string, log: Logger) {
  attempt(
    () => writeCount(folder, LOST_FILE, 0),
    (error) => log.warn('angka kiriman HV Chat yang hilang gagal dihapus', { err: errorCodeOf(error) }),
  );
}
