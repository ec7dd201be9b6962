// The sealed chunks of open transfers: a folder for each transfer, a file for each chunk that has arrived whole.
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export type ChunkFiles = ReturnType<typeof createChunkFiles>;

export function createChunkFiles(folder: string) {
  const fileOf = (id: string, index: number) => join(folder, id, `${index}.bin`);
  const remove = (id: string) => rmSync(join(folder, id), { recursive: true, force: true, maxRetries: 3 });

  return Object.freeze({
    fileOf,
    begin: (id: string) => void mkdirSync(join(folder, id), { recursive: true, mode: 0o700 }),
    /** Fails once the transfer's folder is gone. */
    async write(id: string, index: number, bytes: Buffer) {
      const partial = join(folder, id, randomUUID());
      await writeFile(partial, bytes, { mode: 0o600, flush: true });
      await rename(partial, fileOf(id, index));
    },
    read: (id: string, index: number) => readFile(fileOf(id, index)),
    missing: (id: string, count: number) => [...Array(count).keys()].filter((index) => !existsSync(fileOf(id, index))),
    remove,
    keepOnly(ids: readonly string[]) {
      for (const id of existsSync(folder) ? readdirSync(folder) : []) if (!ids.includes(id)) remove(id);
    },
  });
}
