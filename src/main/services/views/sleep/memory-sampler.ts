// Measures how much memory the application takes and how much is left.
import { readProportionalKiB } from '../../../base/limits/proportional-size';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { ViewsDeps } from '../views-deps';
import { availableMemoryKb, type MemorySample } from './memory-pressure';

const PSS_MAX_AGE_MS = 120_000;
const KIB = 1_024;

export type MemorySamplerDeps = {
  application: Pick<ViewsDeps, 'host' | 'log' | 'now'>;
};

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

export function createMemorySampler({ application }: MemorySamplerDeps) {
  const { host, log, now } = application;
  const { app } = host;
  const quietLog = createQuietLog(log, now);
  /** Memory that processes share counts once in it. */
  let shared: { at: number; kib: number | null } | null = null;
  let isReading = false;

  async function measureShared(processIds: readonly number[]) {
    if (isReading) return;
    isReading = true;
    const sizes = await Promise.all(processIds.map((processId) => readProportionalKiB(processId)));
    const known = sizes.filter((size) => size !== null);
    const isComplete = sizes.length > 0 && known.length === sizes.length;
    shared = { at: now(), kib: isComplete ? sum(known) : null };
    isReading = false;
  }

  function appKiB(): number | null {
    if (app.platform === 'darwin') return null;
    const processes = app.processMetrics();
    if (app.platform === 'win32')
      return sum(processes.map(({ privateKiB, workingSetKiB }) => privateKiB ?? workingSetKiB));
    const last = shared && now() - shared.at <= PSS_MAX_AGE_MS ? shared.kib : null;
    void measureShared(processes.map(({ processId }) => processId)); // for the next sample
    return last;
  }

  /** Null when the system does not tell. */
  return (): MemorySample | null => {
    try {
      const memory = app.systemMemory();
      const kib = appKiB();
      return {
        appBytes: kib === null ? null : kib * KIB,
        totalBytes: memory.totalKiB * KIB,
        freeBytes: availableMemoryKb(app.platform, memory) * KIB,
      };
    } catch (error) {
      quietLog.debug('memory', 'contoh memori gagal dibaca', { err: error });
      return null;
    }
  };
}
