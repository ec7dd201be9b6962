// What a transfer costs must depend little on its size and on the number of its services.
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Application } from '../desk/application';
import { endOf, offerTo, send } from '../desk/transfers';
import { invoke, startTwoApplications } from '../desk/two-applications';
import type { Figure } from './figure';

/**
 * Copies services from one application to another and takes the time and the peak memory of both
 * processes. Four copies run one after the other: one service and then ten with 1 MiB each, then a
 * single service with 32 MiB and another with 512 MiB. The memory comes from /proc, so this needs
 * Linux.
 */
const MEBIBYTE = 1_024 * 1_024;
/**
 * 1 + 10 + 1 + 1: the slices below do not overlap, so no copy meets a service that has already
 * gone over.
 */
const IDS = Array.from({ length: 13 }, (_, place) => `custom-${String(place).padStart(6, '0')}`);

function fill({ userData }: Application, id: string, mebibytes: number) {
  const folder = join(userData, `Partitions/svc-${id}/IndexedDB/https_site.example_0.indexeddb.blob/1/00`);
  mkdirSync(folder, { recursive: true });
  // One piece is written again and again, so filling 512 MiB takes no more than 1 MiB of buffer
  // here.
  const piece = randomBytes(MEBIBYTE);
  for (let count = 0; count < mebibytes; count++) appendFileSync(join(folder, '1'), piece);
}

export async function measure(): Promise<Figure[]> {
  const services = IDS.map((id) => ({ id, type: 'custom', url: 'http://127.0.0.1:9/', enabled: false }));
  const { first, second, stop } = await startTwoApplications({ services });

  async function copy(ids: string[], mebibytes: number) {
    for (const id of ids) fill(first, id, mebibytes);
    // The order decides the peaks: 0 is the sending side, 1 the receiving one.
    const cores = [first, second].map((app) => `/proc/${app.processId()}`);
    for (const core of cores) writeFileSync(`${core}/clear_refs`, '5'); // the peak begins anew
    const startedAt = performance.now();
    await send(first, ids, 'copy');
    const { id } = await offerTo(second);
    await invoke(second, 'transfer:accept', id, { targets: {} });
    const { status } = await endOf(second, id);
    // A transfer that failed early would otherwise look like a fast one.
    if (status !== 'imported') throw new Error(`The transfer has ended as ${status}`);
    // VmHWM is given in kB: 204800 becomes 200 MiB.
    const peaks = cores.map(
      (core) => Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`${core}/status`, 'utf8'))![1]) / 1_024,
    );
    return { seconds: (performance.now() - startedAt) / 1_000, peaks };
  }

  try {
    const [one, ten] = [await copy(IDS.slice(0, 1), 1), await copy(IDS.slice(1, 11), 1)];
    const [small, large] = [await copy(IDS.slice(11, 12), 32), await copy(IDS.slice(12), 512)];
    const memory = { unit: 'MiB', besideName: 'with 32 MiB', aim: '1.5 times' };
    return [
      {
        name: 'a transfer of ten services',
        unit: 's',
        ours: ten.seconds,
        browsers: one.seconds,
        besideName: 'of one',
        aim: '3 times',
      },
      { name: 'the sending core at 512 MiB', ours: large.peaks[0]!, browsers: small.peaks[0]!, ...memory },
      { name: 'the receiving core at 512 MiB', ours: large.peaks[1]!, browsers: small.peaks[1]!, ...memory },
    ];
  } finally {
    await stop();
  }
}
