// What the application takes from the computer with some pages open, and the browser by itself with the same in tabs.
// Both run at once, each on a desktop of its own, so that whatever else the computer does hits both alike.
import { setTimeout as pause } from 'node:timers/promises';
import { prepareApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { endProgram, prepareLoneBrowser } from './lone-browser';
import { measureCpu, privateMemoryMiB, processTree } from './processes';
import { type PageKind, type Site, startMeasuredSite, toServices } from './sites';

/** The first page is in front. */
export type Weighing = { pages: readonly PageKind[]; settleSeconds: number; seconds: number };

export async function weigh({ pages, settleSeconds, seconds }: Weighing) {
  const [ourSites, theirSites] = [await startSites(pages), await startSites(pages)];
  const sites = [...ourSites, ...theirSites];
  const application = await prepareApplication({
    services: toServices(ourSites),
    environment: { HV_E2E: undefined },
    isAttached: false,
  });
  const browser = await prepareLoneBrowser();
  const programs = [application.launch().child, browser.start(theirSites.map(({ url }) => url))] as const;
  try {
    await until(() => sites.every((site) => site.lastAt('/') > 0), 'all pages', 120_000);
    await pause(settleSeconds * 1_000);
    const startedAt = performance.now();
    const [ourCpu, theirCpu] = await Promise.all(programs.map(({ pid }) => measureCpu(pid!, seconds)));
    const [ourMemory, theirMemory] = programs.map(({ pid }) => privateMemoryMiB(processTree(pid!)));
    const isDeaf = (site: Site, index: number) =>
      pages[index % pages.length] === 'busy' && site.lastAt('/heard') < startedAt;
    if (sites.some(isDeaf)) throw new Error('a busy page has stopped taking its messages');
    return {
      processor: { unit: '% of a core', ours: ourCpu!, browsers: theirCpu! },
      memory: { unit: 'MiB', ours: ourMemory!, browsers: theirMemory! },
    };
  } finally {
    await endProgram(programs[1]);
    await Promise.all([application.stop(), browser.stop()]);
    for (const site of sites) site.stop();
  }
}

const startSites = (pages: readonly PageKind[]) => Promise.all(pages.map(startMeasuredSite));
