// The sealed chunks of open transfers: a folder for each transfer, a file for each chunk that has arrived whole.
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export type ChunkFiles = ReturnType<typeof createChunkFiles>;

export function createChunkFiles(folder: string) {
  const fileOf = (id: string, index: number) => join(folder, id, `${index}.bin`);
  /** How many bytes of each transfer have arrived. */
  const sizes = new Map<string, number>();

  function remove(id: string) {
    sizes.delete(id);
    const removed = join(folder, `${id}.removed`);
    if (existsSync(join(folder, id))) renameSync(join(folder, id), removed); // a chunk that just arrives finds no way in
    rmSync(removed, { recursive: true, force: true });
  }

  const measure = (id: string) =>
    readdirSync(join(folder, id)).reduce((sum, file) => sum + statSync(join(folder, id, file)).size, 0);

  return Object.freeze({
    fileOf,
    begin: (id: string) => void mkdirSync(join(folder, id), { recursive: true, mode: 0o700 }),
    /** Fails once the transfer's folder is gone. */
    async write(id: string, index: number, bytes: Buffer) {
      const partial = join(folder, id, randomUUID());
      await writeFile(partial, bytes, { mode: 0o600, flush: true });
      const isNew = !existsSync(fileOf(id, index));
      renameSync(partial, fileOf(id, index)); // at once: the same chunk may come again at the same moment
      if (isNew) sizes.set(id, (sizes.get(id) ?? 0) + bytes.length);
    },
    read: (id: string, index: number) => readFile(fileOf(id, index)),
    missing: (id: string, count: number) => [...Array(count).keys()].filter((index) => !existsSync(fileOf(id, index))),
    remove,
    arrivedBytes: (ids: readonly string[]) => ids.reduce((sum, id) => sum + (sizes.get(id) ?? 0), 0),
    keepOnly(ids: readonly string[]) {
      for (const id of existsSync(folder) ? readdirSync(folder) : []) {
        if (ids.includes(id)) sizes.set(id, measure(id));
        else remove(id);
      }
    },
  });
}
