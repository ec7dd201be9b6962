// Writes one storage file into the folder of a new partition.
import { mkdir, open, rm } from 'node:fs/promises';
import { dirname, resolve, sep } from 'node:path';
import { refuseDamaged } from '../package/package-errors';
import type { FileWriter } from '../stream/walk-stream';

export async function fileWriter(partition: string, { path }: { path: string }): Promise<FileWriter> {
  const file = resolve(partition, ...path.split('/'));
  if (!file.startsWith(resolve(partition) + sep)) refuseDamaged('berkas di luar partisi');
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  const handle = await open(file, 'wx', 0o600);
  return {
    write: (bytes) => handle.appendFile(bytes),
    async close() {
      await handle.sync();
      await handle.close();
    },
    async abort() {
      await handle.close();
      await rm(file, { force: true });
    },
  };
}
