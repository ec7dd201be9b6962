// The user's own style in a page. A change takes the place of what was there, without loading the page again.
import type { Page } from '../../../../host/api';
import { wrapCustomStyle } from './custom-code';

export type PageStyle = ReturnType<typeof createPageStyle>;
export type PageStyleDeps = { page: Page; onFailed: (error: unknown) => void };

export function createPageStyle({ page, onFailed }: PageStyleDeps) {
  let lastJob = Promise.resolve();
  let documentNumber = 0;
  let shown: { style: string; key: string } | null = null;

  async function change(style: string, wantedIn: number) {
    const isStale = () => wantedIn !== documentNumber || page.isDestroyed;
    if (isStale() || style === (shown?.style ?? '')) return;
    const old = shown;
    shown = null;
    if (old) await page.removeStyle(old.key).catch(onFailed); // the new one overrules what is left of it
    const wrapped = wrapCustomStyle(style);
    if (wrapped === '' || isStale()) return;
    const key = await page.insertStyle(wrapped);
    if (!isStale()) shown = { style, key };
  }

  const stop = page.onCommitted(() => {
    documentNumber++;
    shown = null; // it went with the old document
  });

  return Object.freeze({
    show(style: string) {
      const wantedIn = documentNumber;
      lastJob = lastJob.then(() => change(style, wantedIn)).catch(onFailed);
    },
    stop,
  });
}
