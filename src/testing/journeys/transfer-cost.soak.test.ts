// What a transfer costs must depend little on its size and on the number of its services.
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { endOf, offerTo, send } from '../desk/transfers';
import { invoke, startTwoApplications } from '../desk/two-applications';

/**
 * Thirteen ids, custom-000000 to custom-000012, for four copies of 1, 10, 1 and 1 services, so
 * that no copy meets a service that was sent before.
 */
const IDS = Array.from({ length: 13 }, (_, place) => `custom-${String(place).padStart(6, '0')}`);

test('512 MiB need little more memory than 32, and ten services little more time than one', {
  timeout: 900_000,
}, async () => {
  const services = IDS.map((id) => ({ id, type: 'custom', url: 'http://127.0.0.1:9/', enabled: false }));
  const { first, second, stop } = await startTwoApplications({ services });
  onTestFinished(stop);

  async function copy(ids: string[], mebibytes: number) {
    for (const id of ids) {
      const folder = join(first.userData, `Partitions/svc-${id}/IndexedDB/https_site.example_0.indexeddb.blob/1/00`);
      mkdirSync(folder, { recursive: true });
      // One piece is appended over and over, so even 512 MiB cost this process a buffer of just 1
      // MiB.
      const piece = randomBytes(1_024 * 1_024);
      for (let count = 0; count < mebibytes; count++) appendFileSync(join(folder, '1'), piece);
    }
    const cores = [first, second].map((app) => `/proc/${app.processId()}`);
    for (const core of cores) writeFileSync(`${core}/clear_refs`, '5'); // the peak begins anew
    // Taken after the files are written, which keeps the filling of the folders out of the
    // measured time.
    const startedAt = performance.now();
    await send(first, ids, 'copy');
    const { id } = await offerTo(second);
    await invoke(second, 'transfer:accept', id, { targets: {} });
    expect(await endOf(second, id)).toMatchObject({ status: 'imported' });
    // The kernel gives the peak of resident memory in KiB. Place 0 is the sender and place 1 the
    // receiver, as in the list of cores.
    const peaksKiB = cores.map((core) => Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`${core}/status`, 'utf8'))![1]));
    const cost = { ms: Math.round(performance.now() - startedAt), peaksKiB };
    console.log(`${ids.length} × ${mebibytes} MiB: ${JSON.stringify(cost)}, load ${loadavg()[0]}`);
    return cost;
  }

  // The elements are evaluated from left to right, so the copies run one after another and don't
  // disturb each other's figures.
  const [one, ten] = [await copy(IDS.slice(0, 1), 1), await copy(IDS.slice(1, 11), 1)];
  const [small, large] = [await copy(IDS.slice(11, 12), 32), await copy(IDS.slice(12), 512)];
  expect.soft(ten.ms / one.ms).toBeLessThanOrEqual(3);
  // Sixteen times the data may take half as much memory again: from a peak of 200 MiB to 300 at
  // the utmost. Being soft, a failed ratio doesn't hide the others.
  for (const side of [0, 1]) expect.soft(large.peaksKiB[side]! / small.peaksKiB[side]!).toBeLessThanOrEqual(1.5);
});
