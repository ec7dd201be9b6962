// What people start is one file that has unpacked itself before. It should cost hardly more than the bundle in it.
import { type ChildProcess, spawn } from 'node:child_process';
import { join, resolve } from 'node:path';
import { until } from '../desk/private-desktop';
import { OLD, prepareReleasedApplication, startVendor } from '../desk/released-application';
import { type Figure, median } from './figure';

const STARTS = 9;
const BUNDLE = resolve(import.meta.dirname, '../../../dist/core/start.js');

export async function measure(): Promise<Figure[]> {
  const vendor = await startVendor();
  const application = await prepareReleasedApplication(vendor);
  const env = { ...application.environment, ...vendor.server.environment };
  // The number of pieces is one more than the number of times the line was logged. That does not
  // matter here, as counts are only compared with each other.
  const countShown = () => application.log().split('jendela tampil').length;

  // The log goes on growing from start to start, so a new window shows as a count above the one
  // taken before. The duration is read before anything is killed, so ending the programs costs the
  // figure nothing.
  async function time(start: () => ChildProcess): Promise<number> {
    const before = countShown();
    const startedAt = performance.now();
    const child = start();
    await until(() => countShown() > before, 'the window', 90_000);
    const duration = performance.now() - startedAt;
    child.kill('SIGKILL');
    await application.kill();
    return duration;
  }

  try {
    const images: number[] = [];
    const bundles: number[] = [];
    // `<=` makes ten rounds of nine wanted: the first start of each kind is kept out of the
    // medians.
    for (let count = 0; count <= STARTS; count++) {
      images.push(await time(() => spawn(join(application.apps, OLD), { env, stdio: 'ignore' })));
      bundles.push(await time(() => spawn(process.execPath, [BUNDLE], { env, stdio: 'ignore' })));
    }
    // The first start of the image gets a figure of its own, while the first start of the bundle
    // is dropped.
    const [first = 0, ...later] = images;
    const plain = { browsers: median(bundles.slice(1)), besideName: 'bundle' };
    return [
      { name: 'the image to its window', unit: 'ms', ours: median(later), ...plain, aim: '1.1 times' },
      { name: 'the image for the first time', unit: 'ms', ours: first },
    ];
  } finally {
    await application.stop();
    await vendor.stop();
  }
}
