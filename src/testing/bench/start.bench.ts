// The start as people meet it: from `npm start`, through the splash, to a painted service.
import { type ChildProcess, spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { SPLASH_MOTION_MS } from '../../main/desktop/window/splash/startup-splash';
import { prepareApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { type Figure, median } from './figure';
import { endProgram, prepareLoneBrowser } from './lone-browser';
import { startMeasuredSite, toServices } from './sites';

/**
 * Starts the application and a lone browser in turn on the same small site, and takes the time
 * from the spawn until that site is asked for /painted. The site runs in this process, so both
 * ends of a time come from one clock. A start is ended before the next begins, since the site
 * could not tell which of two had painted.
 */
const STARTS = 5;

/** As Ctrl+C in a terminal: npm alone would end, and leave behind what it has started. */
async function endGroup(child: ChildProcess) {
  // Signal 0 ends nothing and asks whether a process of the group is left; kill throws when none
  // is. The minus sign addresses the group, which exists because startOurs spawns detached.
  const isThere = () => {
    try {
      return process.kill(-child.pid!, 0);
    } catch {
      return false;
    }
  };
  if (isThere()) process.kill(-child.pid!, 'SIGINT');
  await until(() => !isThere(), 'the end of the application');
}

export async function measure(): Promise<Figure[]> {
  const site = await startMeasuredSite('still', 0);
  const application = await prepareApplication({
    services: toServices([site]),
    environment: { HV_E2E_SPLASH: '1', HV_SERVER_PORT: '0', npm_config_update_notifier: 'false' },
    isAttached: false,
  });
  const browser = await prepareLoneBrowser();
  const cwd = resolve(import.meta.dirname, '../../..');

  const startOurs = () =>
    spawn('npm', ['start'], { cwd, env: application.environment, stdio: 'ignore', detached: true });

  async function time(start: () => ChildProcess, end = endProgram): Promise<number> {
    const startedAt = performance.now();
    const child = start();
    try {
      // The site still holds the time of an earlier start, so only a later one counts. How often
      // this looks does not change the result, as the site notes the moment itself.
      await until(() => site.lastAt('/painted') > startedAt, 'the painted page', 90_000);
      return site.lastAt('/painted') - startedAt;
    } finally {
      await end(child);
    }
  }

  try {
    const ours: number[] = [];
    const browsers: number[] = [];
    // Runs 6 times: the first pair is shown by itself, and the medians take the other 5.
    for (let count = 0; count <= STARTS; count++) {
      ours.push(await time(startOurs, endGroup));
      browsers.push(await time(() => browser.start([site.url])));
    }
    // The first start of a profile does more.
    const later = { ours: median(ours.slice(1)), browsers: median(browsers.slice(1)) };
    // A browser median of 1000 ms would give the splash's motion plus 1500 ms.
    const aim = `${Math.round(SPLASH_MOTION_MS + 1.5 * later.browsers)} ms, the splash and 1.5 times the browser`;
    const splashWaits = [...application.log().matchAll(/layar pembuka tampil.*"wait_ms":(\d+)/g)];
    return [
      { name: 'npm start to a painted service', unit: 'ms', ...later, aim },
      { name: 'the same for the first time', unit: 'ms', ours: ours[0]!, browsers: browsers[0]! },
      { name: 'until the splash is drawn', unit: 'ms', ours: median(splashWaits.map(([, ms]) => Number(ms))) },
    ];
  } finally {
    await Promise.all([application.stop(), browser.stop()]);
    site.stop();
  }
}
