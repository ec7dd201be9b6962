// When the browser's network process dies, the next one knows no logins at the router: whatever open pages ask for comes
// without. Those requests wait until the partitions have logged in again, and the browser then repeats them by itself.
// What was under way at the death is lost. Inside embedding elements the browser tells no page so: each would wait for good.
import { setTimeout as pause } from 'node:timers/promises';
import type { PartitionBrowser } from '../../browser/target';
import type { ReportError } from '../../events';

export type LoginRenewalDeps = {
  browser: Pick<PartitionBrowser, 'root' | 'whenReady'>;
  /** Lets fail what open pages wait for. */
  endRequests: () => void;
  logInAgain: () => Promise<unknown>;
  report: ReportError;
};

/** Requests that wait here take up connections, which the new login may need. */
const LONGEST_WAIT_MS = 10_000;
const LOOK_EVERY_MS = 100;
/** A process closes its connections a little before it counts as gone. */
const LOOKS_AFTER_CLOSE = 10;

export function createLoginRenewal({ browser, endRequests, logInAgain, report }: LoginRenewalDeps) {
  let networkProcess: number | undefined;
  let isDead = false;
  let isLooking = false;
  let looksLeft = 0;
  let renewed: Promise<unknown> = Promise.resolve();

  async function findNetworkProcess() {
    const { processInfo } = await browser.root().send('SystemInfo.getProcessInfo');
    return processInfo.find(({ type }) => type.startsWith('network.'))?.id;
  }

  function noteDeath() {
    if (isDead) return;
    isDead = true;
    endRequests();
  }

  async function followNextProcess() {
    const current = await findNetworkProcess();
    if (current === undefined || current === networkProcess) return;
    noteDeath();
    networkProcess = current;
    isDead = false;
    renewed = logInAgain().catch(report);
  }

  async function look() {
    while (isDead || looksLeft-- > 0) {
      await pause(LOOK_EVERY_MS, undefined, { ref: false });
      if (networkProcess !== undefined && !isRunning(networkProcess)) noteDeath();
      if (isDead) await followNextProcess();
    }
  }

  return Object.freeze({
    async start() {
      await browser.whenReady();
      networkProcess = await findNetworkProcess();
    },
    /** Somebody has come to the router without a login. The browser's own background traffic never has one. */
    async noteStranger() {
      if (networkProcess === undefined) return;
      await followNextProcess().catch(() => {}); // the browser is ending
      await Promise.race([renewed, pause(LONGEST_WAIT_MS, undefined, { ref: false })]);
    },
    /** A connection to the router has closed. When the network process dies, all of them do. */
    async noteClosed() {
      looksLeft = LOOKS_AFTER_CLOSE;
      if (isLooking) return;
      isLooking = true;
      await look().catch(() => {}); // the browser is ending
      isLooking = false;
    },
  });
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
}
