// Styles that the core adds to a page's document. They lie beside those that the site can list, read and replace.
import type { Page } from '../../api';
import { gone, type MainTarget } from './main-target';

export type PageStylesDeps = {
  main: Pick<MainTarget, 'target'>;
  /** Puts a style where it overrules all that the site says, and where nothing takes it away again. */
  insertAbove: (css: string) => Promise<unknown>;
};
type Target = NonNullable<MainTarget['target']>;

export function createPageStyles({ main, insertAbove }: PageStylesDeps) {
  const sheets = new Set<string>();
  let lastJob: Promise<unknown> = Promise.resolve();

  /** One after the other, and no longer than needed: meanwhile the browser tells of every style that the page changes. */
  function withSheets<Result>(work: (target: Target) => Promise<Result>): Promise<Result> {
    const job = lastJob.then(async () => {
      const { target } = main;
      if (!target) throw gone();
      try {
        await target.send('DOM.enable');
        await target.send('CSS.enable');
        return await work(target);
      } finally {
        for (const command of ['CSS.disable', 'DOM.disable'] as const) target.send(command).catch(() => {});
      }
    });
    lastJob = job.catch(() => {});
    return job;
  }

  return Object.freeze({
    async insert(css: string, { origin }: Parameters<Page['insertStyle']>[1] = {}): Promise<string> {
      if (origin === 'user') {
        await insertAbove(css);
        return 'lasting';
      }
      return withSheets(async (target) => {
        const { styleSheetId } = await target.send('CSS.createStyleSheet', { frameId: target.id, force: true });
        sheets.add(styleSheetId);
        await target.send('CSS.setStyleSheetText', { styleSheetId, text: css });
        return styleSheetId;
      });
    },
    async remove(styleSheetId: string) {
      if (!sheets.delete(styleSheetId)) return;
      await withSheets((target) => target.send('CSS.setStyleSheetText', { styleSheetId, text: '' }));
    },
    /** They went with their document. */
    noteCommitted: () => sheets.clear(),
  });
}
