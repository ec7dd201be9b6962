// How much memory a process takes on Linux when what several share is divided among them, so that sizes can be added up.
import { readFile } from 'node:fs/promises';

/** Null where the system does not tell. Linux walks all of the process's memory for it, so never wait for it in place. */
export async function readProportionalKiB(
  processId: number,
  readText = (path: string) => readFile(path, 'utf8'),
): Promise<number | null> {
  const text = await readText(`/proc/${processId}/smaps_rollup`).catch(() => '');
  const size = /^Pss:\s+(\d+)\s*kB/m.exec(text)?.[1];
  return size === undefined ? null : Number(size);
}
