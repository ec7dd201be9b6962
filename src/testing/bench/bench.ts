// `npm run bench`: one line a figure. It wants a quiet computer; give words to run only the sets whose names hold them.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Host } from '../../host/api';
import { findBrowser } from '../../host/browser/find-browser';
import { createHost } from '../../host/host';
import { startPrivateDesktop } from '../desk/private-desktop';
import { bundleStandInCore } from '../played-core/bundle';
import { measureChangeSpeed } from './change-speed.bench';
import { type Figure, formatFigure } from './figure';
import { measurePageCost } from './page-cost.bench';
import { measureRequests } from './requests.bench';
import { buildUi, measureUiPage } from './ui-page';
import { measureViewSpeed } from './views.bench';
import { measureWholeApplication } from './whole-application';

const root = resolve(import.meta.dirname, '../../..');
const folder = mkdtempSync(join(tmpdir(), 'halvana-bench-'));

async function withHost(measure: (host: Host) => Promise<Figure[]>): Promise<Figure[]> {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen();
  const host = createHost({
    appFolder: root,
    userDataFolder: join(desktop.folder, 'data'),
    environment: desktop.environment,
    endProcess() {},
  });
  try {
    await host.app.ready();
    return await measure(host);
  } finally {
    host.app.exit(0);
    await desktop.stop();
  }
}

const uiFolder = join(folder, 'ui');
let standInCore = '';
async function prepareUi() {
  if (standInCore) return;
  await buildUi(uiFolder);
  standInCore = await bundleStandInCore();
}

const sets: Record<string, () => Promise<Figure[]>> = {
  async application() {
    await prepareUi();
    return measureWholeApplication(uiFolder, standInCore);
  },
  views: () =>
    withHost(async (host) =>
      (await measureViewSpeed(host)).map(({ name, unit, median }) => ({
        name,
        unit,
        ours: median,
        ...(unit === 'frames' && { aim: '3 frames' }),
      })),
    ),
  pages: () =>
    withHost(async (host) => {
      host.createWindow({ kind: 'main', page: { partition: '' } });
      const costs = await measurePageCost(host);
      return costs.map(({ name, unit, median }) => ({ name, unit, ours: median, aim: '5 ms' }));
    }),
  requests: measureRequests,
  async changes() {
    return measureChangeSpeed().map(({ name, medianMs }) => ({ name, unit: 'ms', ours: medianMs, aim: 'below 1 ms' }));
  },
  async ui() {
    await prepareUi();
    return measureUiPage(
      uiFolder,
      standInCore,
      findBrowser({ platform: process.platform, environment: process.env }).file,
    );
  },
};

const wanted = process.argv.slice(2);
try {
  for (const [name, measure] of Object.entries(sets)) {
    if (wanted.length > 0 && !wanted.some((word) => name.includes(word))) continue;
    for (const figure of await measure()) console.log(formatFigure(figure));
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}
process.exit();
