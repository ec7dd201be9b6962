// Lets an end-to-end test see the anonymous events, send them at once, and learn which folders would have been opened.
import type { Shell } from '../../../host/api';
import { publishTestHook } from '../../base/development/test-hook';
import type { Logger } from '../../base/logging/log';

export function createDiagnosticsTestHook(log: Pick<Logger, 'warn'>) {
  const openedPaths: string[] = [];
  const shell: Pick<Shell, 'openPath'> = {
    async openPath(path) {
      openedPaths.push(path);
      return '';
    },
  };
  return Object.freeze({
    /** Writes down what it is asked to open. */
    shell,
    publish(probes: object) {
      publishTestHook('__hvDiagnosticsTest', { ...probes, openedPaths: () => openedPaths });
      log.warn('hook uji diagnostik aktif (HV_E2E=1)');
    },
  });
}
