// Measures what our scripts cost the page of a service: the work that they add to each blank document, and how long the
// document stands still for their questions.
import type { Host, PageSettings } from '../../host/api';
import { startSite } from '../fixtures/test-sites';
import { type Figure, median } from './figure';
import { withHost } from './with-host';

const DOCUMENTS = 100;

/** From the first byte of the document to the first line of its code. */
const NOTE_START = `<script>
  startedAfterMs = performance.now() - performance.getEntriesByType('navigation')[0].responseStart;
</script>`;

/** Answers how to load one more document, and what that took. */
async function openPage(host: Host, url: string, settings: Partial<PageSettings>) {
  const { page } = host.createView({ partition: '', ...settings });
  page.handleQuestion('svc:session-restore', () => null);
  page.handleQuestion('svc:page-visibility', () => null);
  await page.load(url);
  await page.debugger.attach('1.3');
  // Counts only the time in which the page's thread works, so that a busy computer changes little.
  await page.debugger.send('Performance.enable', { timeDomain: 'threadTicks' });
  const readWorkMs = async () => {
    const { metrics } = (await page.debugger.send('Performance.getMetrics')) as {
      metrics: Array<{ name: string; value: number }>;
    };
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1_000;
  };
  return async () => {
    const before = await readWorkMs();
    await page.load(url);
    const workMs = (await readWorkMs()) - before;
    return { workMs, startMs: (await page.mainFrame?.run('startedAfterMs')) as number };
  };
}

export const measure = () => withHost(measurePageCost);

async function measurePageCost(host: Host): Promise<Figure[]> {
  host.createWindow({ kind: 'main', page: { partition: '' } });
  const site = await startSite('blank', NOTE_START);
  try {
    const loadBare = await openPage(host, site.url, {});
    const loadScripted = await openPage(host, site.url, { firstScript: 'service-page' });
    const work: number[] = [];
    const start: number[] = [];
    for (let count = 0; count < DOCUMENTS; count++) {
      const bare = await loadBare(); // in turns, since the computer may be busier at one time than at another
      const scripted = await loadScripted();
      work.push(scripted.workMs - bare.workMs);
      start.push(scripted.startMs - bare.startMs);
    }
    return [
      { name: 'work of our scripts in a blank page', unit: 'ms', ours: median(work), aim: '5 ms' },
      { name: 'later start of a blank page', unit: 'ms', ours: median(start), aim: '5 ms' },
    ];
  } finally {
    await site.stop();
  }
}
