// Measures how the window behaves with as many services as people use: while they open one after the other, and when
// the person switches between them.
import type { Host, Page } from '../../host/api';
import { systemTimers } from '../../main/base/timing/timers';
import { openManager } from '../fixtures/test-manager';
import { startSite, type TestSite } from '../fixtures/test-sites';
import { testDefinition, testService } from '../fixtures/test-views';
import { type Figure, median } from './figure';
import { withHost } from './with-host';

const SERVICES = 30;
const SWITCHES = 60;
const FRAME_MS = 1_000 / 60;
/** The pause between two services that open in the background. */
const WARM_INTERVAL_MS = 1_200;

/** Notes when the page is on screen: its second frame comes when the first has been drawn. */
const NOTE_FRAMES = `<script>
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'visible') return;
    requestAnimationFrame(() => requestAnimationFrame(() => (shownAt = Date.now())));
  });
  let shownAt = 0;
</script>`;

/** Notes the pauses between the frames of a page. */
const WATCH_FRAMES = `{
  let last = performance.now();
  globalThis.pauses = [];
  const next = () => {
    const now = performance.now(); // the time that a frame is given does not show how late it is
    pauses.push(now - last);
    last = now;
    requestAnimationFrame(next);
  };
  requestAnimationFrame(next);
}`;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const run = <T>(page: Page, code: string) => page.mainFrame?.run(code) as Promise<T>;

async function measureViews(host: Host, site: TestSite): Promise<Figure[]> {
  const ids = Array.from({ length: SERVICES }, (_, index) => `service-${index}`);
  const views = openManager(
    host,
    {
      services: ids.map((id) => testService(id, { url: site.url })),
      // Only pages that slow down in the background know when they are shown.
      definitions: [testDefinition({ allowedHosts: [], lifecycle: 'ondemand' })],
    },
    systemTimers,
    Date.now,
  );
  const { manager, window } = views;
  const ui = window.page!;
  await ui.load(site.url);
  await run(ui, WATCH_FRAMES);
  const coreDelays: number[] = [];
  let expectedAt = performance.now() + 10;
  const stopClock = systemTimers.every(10, () => {
    coreDelays.push(Math.max(0, performance.now() - expectedAt));
    expectedAt = performance.now() + 10;
  });
  for (const id of ids) {
    manager.sleep.wake(id);
    await pause(WARM_INTERVAL_MS);
  }
  while (ids.some((id) => views.status(id) !== 'ready')) await pause(50);
  stopClock();
  const pauses = await run<number[]>(ui, 'pauses');

  const frames: number[] = [];
  for (let index = 0; index < SWITCHES; index++) {
    const id = ids[(index * 7) % SERVICES]!;
    const startedAt = Date.now();
    manager.activate(id);
    let shownAt = 0;
    while (shownAt < startedAt) {
      if (Date.now() - startedAt > 5_000) throw new Error(`${id} was never shown`);
      await pause(100); // asking more often would slow down what is being measured
      shownAt = await run<number>(views.pageOf(id), 'shownAt');
    }
    frames.push((shownAt - startedAt) / FRAME_MS);
  }
  manager.dispose();
  window.destroy();
  return [
    { name: 'pause between two frames while 30 services open', unit: 'ms', ours: median(pauses) },
    { name: 'delay of the core while 30 services open', unit: 'ms', ours: median(coreDelays) },
    { name: 'switch to a loaded service until it is painted', unit: 'frames', ours: median(frames), aim: '3 frames' },
  ];
}

export async function measure(): Promise<Figure[]> {
  const site = await startSite('site', NOTE_FRAMES);
  try {
    return await withHost((host) => measureViews(host, site));
  } finally {
    await site.stop();
  }
}
