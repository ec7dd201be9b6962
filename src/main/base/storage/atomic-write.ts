// Writes a file so that a reader finds the old content or the new one, never a part. Everything written here
// is readable by its owner only.
import { randomUUID } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

export type FileData = string | Uint8Array;

const OWNER_ONLY = 0o600;

export const temporaryPath = (path: string) => `${path}.tmp-${process.pid}`;

export function writeAtomic(path: string, data: FileData, mode = OWNER_ONLY): void {
  const folder = dirname(path);
  mkdirSync(folder, { recursive: true });

  const temporary = temporaryPath(path);
  const file = openSync(temporary, 'w', mode);
  try {
    try {
      writeFileSync(file, data);
      // The rename may reach the disk before the content does, so the content goes first.
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true }); // on a full disk it would take the last room
    throw error;
  }
  syncFolder(folder);
}

/** The same off the main thread: a network drive or a USB stick may take minutes, and a second write begin meanwhile. */
export async function writeAtomicAsync(path: string, data: FileData): Promise<void> {
  const temporary = `${path}.tmp-${randomUUID()}`;
  try {
    await writeTempFileAsync(temporary, data);
    await rename(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  await syncDirAsync(dirname(path)).catch(() => {}); // some file systems cannot
}

function syncFolder(folder: string): void {
  if (process.platform === 'win32') return; // Windows cannot open a folder as a file
  try {
    const entries = openSync(folder, 'r');
    try {
      fsyncSync(entries);
    } finally {
      closeSync(entries);
    }
  } catch {
    // The file is in place; some file systems cannot sync a folder.
  }
}

/** The first half of an atomic write, off the main thread; the caller renames. */
export async function writeTempFileAsync(temporary: string, data: FileData, mode = OWNER_ONLY): Promise<void> {
  await mkdir(dirname(temporary), { recursive: true });
  const file = await open(temporary, 'w', mode);
  try {
    await file.writeFile(data);
    await file.sync();
  } finally {
    await file.close();
  }
}

export async function syncDirAsync(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const entries = await open(folder, 'r');
  try {
    await entries.sync();
  } finally {
    await entries.close();
  }
}
