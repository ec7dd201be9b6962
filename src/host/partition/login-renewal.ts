// When the browser's network process dies, the next one knows no logins at the router: whatever open pages ask for comes
// without. Those requests wait until the partitions have logged in again, and the browser then repeats them by itself.
import { setTimeout as pause } from 'node:timers/promises';
import type { PartitionBrowser } from '../browser/target';
import type { ReportError } from '../events';

export type LoginRenewalDeps = {
  browser: Pick<PartitionBrowser, 'root' | 'whenReady'>;
  logInAgain: () => Promise<unknown>;
  report: ReportError;
};

/** Requests that wait here take up connections, which the new login may need. */
const LONGEST_WAIT_MS = 10_000;

export function createLoginRenewal({ browser, logInAgain, report }: LoginRenewalDeps) {
  let networkProcess: number | undefined;
  let renewed: Promise<unknown> = Promise.resolve();

  async function findNetworkProcess() {
    const { processInfo } = await browser.root().send('SystemInfo.getProcessInfo');
    return processInfo.find(({ type }) => type.startsWith('network.'))?.id;
  }

  return Object.freeze({
    async start() {
      await browser.whenReady();
      networkProcess = await findNetworkProcess();
    },
    /** Somebody has come to the router without a login. The browser's own background traffic never has one. */
    async noteStranger() {
      if (networkProcess === undefined) return;
      const current = await findNetworkProcess().catch(() => networkProcess); // the browser is ending
      if (current !== networkProcess) {
        networkProcess = current;
        renewed = logInAgain().catch(report);
      }
      await Promise.race([renewed, pause(LONGEST_WAIT_MS, undefined, { ref: false })]);
    },
  });
}
