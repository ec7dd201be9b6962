// Whether the computer is short of memory.
import type { App, SystemMemory } from '../../../../host/api';

const MEMORY_APP_SHARE_MAX = 0.35;
const MEMORY_FREE_MIN = 0.15;

export type MemorySample = {
  /** Of all processes of the application; null where the system does not tell. */
  appBytes: number | null;
  totalBytes: number;
  freeBytes: number;
};

const isPositive = (value: number | null | undefined): value is number =>
  value !== null && value !== undefined && Number.isFinite(value) && value > 0;
const positive = (value: number | undefined) => (isPositive(value) ? value : 0);

/** No sample is no pressure. */
export function memoryPressure(sample: MemorySample | null): boolean {
  if (!sample || !isPositive(sample.totalBytes)) return false;
  const { appBytes, totalBytes, freeBytes } = sample;
  const isFreeKnown = Number.isFinite(freeBytes) && freeBytes >= 0;
  return (
    (isPositive(appBytes) && appBytes / totalBytes > MEMORY_APP_SHARE_MAX) ||
    (isFreeKnown && freeBytes / totalBytes < MEMORY_FREE_MIN)
  );
}

/** What programs can still get; systems count their file cache differently. */
export function availableMemoryKb(platform: App['platform'], memory: SystemMemory): number {
  const total = positive(memory.totalKiB);
  let free = positive(memory.freeKiB);
  if (platform === 'linux') free = positive(memory.availableKiB) || free;
  if (platform === 'darwin') free += positive(memory.fileBackedKiB) + positive(memory.purgeableKiB);
  return total > 0 ? Math.min(free, total) : free;
}
