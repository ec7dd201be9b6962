// How much room a disk has left. Whoever takes its last byte stops all other programs, too.
import { statfsSync } from 'node:fs';

/** Stays free for everybody else. */
const SPARE_BYTES = 100_000_000;

/** Infinite for the disks that do not tell. */
export function freeBytes(folder: string): number {
  const { blocks, bavail, bsize } = statfsSync(folder);
  return blocks === 0 ? Number.POSITIVE_INFINITY : bavail * bsize;
}

/** Throws as a write to a full disk does. */
export function requireSpace(folder: string, bytes: number) {
  if (freeBytes(folder) < bytes + SPARE_BYTES)
    throw Object.assign(new Error(`ENOSPC: no room for ${bytes} bytes in ${folder}`), { code: 'ENOSPC' });
}
