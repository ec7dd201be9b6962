// A page that has loaded leaves garbage, which the browser looks for again and again for more than a minute. A tab in
// the background is spared that, but a view never counts as one. So a page that nobody looks at is tidied up once.
import type { ProtocolTarget } from '../protocol/protocol';

const SETTLED_AFTER_MS = 10_000;
/** Afterwards the browser has ended its search by itself. */
const TRIES = 6;
/** The page stands still for it: some 20 ms, but a second with a heap of 150 MB. */
const LARGEST_HEAP_BYTES = 24e6;

export type SettledPageDeps = { target: () => Pick<ProtocolTarget, 'send'> | null; isShown: () => boolean };

export function createSettledPage({ target, isShown }: SettledPageDeps) {
  let timer: NodeJS.Timeout | undefined;

  function wait(tries: number) {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (!isShown())
        tidyUp().catch(() => {}); // the page may have just gone
      else if (tries > 1) wait(tries - 1);
    }, SETTLED_AFTER_MS).unref();
  }

  async function tidyUp() {
    const page = target();
    const heap = await page?.send('Runtime.getHeapUsage');
    if (heap && heap.usedSize < LARGEST_HEAP_BYTES) await page?.send('HeapProfiler.collectGarbage');
  }

  return Object.freeze({ noteLoaded: () => wait(TRIES), end: () => clearTimeout(timer) });
}
