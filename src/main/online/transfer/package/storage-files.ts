// Reads the files of a partition that hold its pages' storage, but for Session Storage, which belongs to a page. The
// source is deleted on the strength of what is read here, so nothing that cannot be read counts as empty.
import { createHash } from 'node:crypto';
import { lstat, open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { throwIfAborted } from '../cancellation';
import { StaleFileError } from './package-errors';
import { pathAllowedForPart, type StoragePart } from './paths';

export type StorageFile = { part: StoragePart; path: string; file: string; size: number; mtimeMs: number };
export type HashedFile = StorageFile & { sha256: string };

const READ_BYTES = 1_024 * 1_024;
const MAX_DEPTH = 6;

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';
const unlessMissing = <T>(work: Promise<T>) => work.catch((error) => (isMissing(error) ? null : Promise.reject(error)));
const entriesOf = async (folder: string) => (await unlessMissing(readdir(folder, { withFileTypes: true }))) ?? [];

class StorageLayoutError extends Error {
  override readonly name = 'StorageLayoutError';
  override readonly message = 'tata letak penyimpanan partisi tidak dikenal';
}

/** In the order of the index. Links are never followed. */
export async function listStorageFiles(partition: string): Promise<StorageFile[]> {
  async function filesIn(part: StoragePart, folder: string, depth = 0): Promise<StorageFile[]> {
    const found: StorageFile[] = [];
    for (const entry of await entriesOf(join(partition, folder))) {
      const path = `${folder}/${entry.name}`;
      if (entry.isDirectory() && depth > 0) found.push(...(await filesIn(part, path, depth - 1)));
      if (!entry.isFile() || !pathAllowedForPart(part, path)) continue;
      const file = join(partition, path);
      const facts = await unlessMissing(lstat(file));
      if (facts) found.push({ part, path, file, size: facts.size, mtimeMs: facts.mtimeMs });
    }
    return found.sort((a, b) => (a.path < b.path ? -1 : 1));
  }

  const isForeign = (await entriesOf(join(partition, 'IndexedDB'))).some(
    (entry) => entry.isDirectory() && !/\.indexeddb\.(?:leveldb|blob)$/.test(entry.name),
  );
  if (isForeign || (await unlessMissing(lstat(join(partition, 'LocalStorage'))))) throw new StorageLayoutError();
  return [
    ...(await filesIn('localStorage', 'Local Storage/leveldb')),
    ...(await filesIn('indexedDB', 'IndexedDB', MAX_DEPTH + 1)),
  ];
}

export const sameListing = (a: readonly StorageFile[], b: readonly StorageFile[]) =>
  a.length === b.length &&
  a.every(({ path, size, mtimeMs }, at) => path === b[at]!.path && size === b[at]!.size && mtimeMs === b[at]!.mtimeMs);

export type Settling = { quietMs: number; maxMs: number; sleep: (ms: number) => Promise<void> };

export async function waitStable(partition: string, { quietMs, maxMs, sleep }: Settling) {
  let files = await listStorageFiles(partition);
  for (let waitedMs = 0; waitedMs < maxMs; waitedMs += quietMs) {
    await sleep(quietMs);
    const before = files;
    files = await listStorageFiles(partition);
    if (sameListing(before, files)) return { files, isStable: true };
  }
  return { files, isStable: false };
}

/** Each piece is valid only until `take` has answered. */
async function readHashing(file: string, signal: AbortSignal, take?: (piece: Buffer, size: number) => Promise<void>) {
  const handle = await unlessMissing(open(file));
  if (!handle) throw new StaleFileError();
  const hash = createHash('sha256');
  const buffer = Buffer.allocUnsafeSlow(READ_BYTES);
  let size = 0;
  try {
    for (;;) {
      throwIfAborted(signal);
      const { bytesRead } = await handle.read(buffer, 0, READ_BYTES);
      if (bytesRead === 0) return { size, sha256: hash.digest('hex') };
      const piece = buffer.subarray(0, bytesRead);
      size += bytesRead;
      hash.update(piece);
      await take?.(piece, size);
    }
  } finally {
    buffer.fill(0, 0, Math.min(size, READ_BYTES));
    await handle.close();
  }
}

export async function hashFiles(files: readonly StorageFile[], signal: AbortSignal): Promise<HashedFile[]> {
  const hashed: HashedFile[] = [];
  for (const file of files) hashed.push({ ...file, ...(await readHashing(file.file, signal)) });
  return hashed;
}

export async function streamFileVerified(
  hashed: HashedFile,
  push: (piece: Buffer) => Promise<void>,
  signal: AbortSignal,
) {
  const { sha256 } = await readHashing(hashed.file, signal, (piece, size) => {
    if (size > hashed.size) throw new StaleFileError();
    return push(piece);
  });
  if (sha256 !== hashed.sha256) throw new StaleFileError();
}
