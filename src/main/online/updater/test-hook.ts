// Lets an end-to-end test have an update ready without a release. To install it fails, and is counted.
import { publishTestHook } from '../../base/development/test-hook';
import type { Logger } from '../../base/logging/log';
import type { UpdateEngine } from './engine/image-engine';
import type { Updater } from './updater';

export function createUpdaterTestHook(engine: UpdateEngine, log: Pick<Logger, 'warn'>) {
  // Shared by the engine's `install`, which raises it, and the published `installs`, which reads
  // it.
  let installs = 0;
  return Object.freeze({
    engine: Object.freeze({
      ...engine,
      // Must stand after the spread, or the real engine's `install` would replace it.
      install() {
        // Counted before the throw, so that the failed attempt shows in the number.
        installs++;
        throw new Error('a development build replaces no program');
      },
    }) satisfies UpdateEngine,
    publish({ takeReady }: Pick<Updater, 'takeReady'>) {
      publishTestHook('__hvUpdaterTest', {
        // Hands the version straight to the updater as ready; no check or download comes before
        // it.
        simulateDownloaded: (version: string) =>
          takeReady({ version, path: '', entry: { name: `simulasi-${version}`, sha512: '', size: 0 } }, 'user'),
        installs: () => installs,
      });
      log.warn('hook uji pembaruan aktif (HV_E2E=1)');
    },
  });
}
