// What a process and all that it started take from the computer, as Linux counts it.
import { readdirSync, readFileSync } from 'node:fs';

const CLOCK_TICKS_A_SECOND = 100;

function parents(): Map<number, number> {
  const found = new Map<number, number>();
  for (const name of readdirSync('/proc')) {
    if (!/^\d+$/.test(name)) continue;
    const fields = statOf(Number(name));
    if (fields) found.set(Number(name), Number(fields[1]));
  }
  return found;
}

/** The fields after the program's name: state, parent… */
function statOf(processId: number): string[] | null {
  try {
    const text = readFileSync(`/proc/${processId}/stat`, 'utf8');
    return text.slice(text.lastIndexOf(')') + 2).split(' ');
  } catch {
    return null; // it has just ended
  }
}

export function processTree(root: number): number[] {
  const all = [...parents()];
  const tree = [root];
  for (const id of tree) tree.push(...all.filter(([, parent]) => parent === id).map(([child]) => child));
  return tree;
}

/** Without the files of the programs, which other processes use too. What several of these share is counted once. */
export function privateMemoryMiB(processIds: readonly number[]): number {
  let totalKiB = 0;
  for (const id of processIds) {
    try {
      const text = readFileSync(`/proc/${id}/smaps_rollup`, 'utf8');
      for (const [, kiB] of text.matchAll(/^Pss_(?:Anon|Shmem):\s+(\d+) kB/gm)) totalKiB += Number(kiB);
    } catch {
      // It has just ended.
    }
  }
  return totalKiB / 1024;
}

function cpuSeconds(id: number): number | null {
  const fields = statOf(id);
  return fields && (Number(fields[11]) + Number(fields[12])) / CLOCK_TICKS_A_SECOND;
}

/** Answers what the process and all that it has started by now take from here on. One that ends meanwhile does not count. */
export function watchCpuSeconds(root: number): () => number {
  const before = processTree(root).map((id) => ({ id, seconds: cpuSeconds(id) ?? 0 }));
  return () => before.reduce((sum, { id, seconds }) => sum + (cpuSeconds(id) ?? seconds) - seconds, 0);
}

/** In percent of one core. */
export async function measureCpu(root: number, seconds: number): Promise<number> {
  const readCpu = watchCpuSeconds(root);
  await new Promise((resolve) => setTimeout(resolve, seconds * 1_000));
  return (readCpu() / seconds) * 100;
}
