// Two scripts for each document of a page: one in the page's own world, where it stands before a function of the browser,
// and one out of the page's sight, which tells the host.
import { ISOLATED_WORLD } from '../../browser/page/first-scripts';
import type { Target } from '../../browser/target';

export type ScriptPair = { inPage: string; isolated: string };

/** Also in the document that is there already: a popup may have one before the host reaches it. */
export const addScriptPair = (target: Target, binding: string, { inPage, isolated }: ScriptPair) =>
  Promise.all([
    target.send('Runtime.addBinding', { name: binding, executionContextName: ISOLATED_WORLD }),
    ...[{ worldName: ISOLATED_WORLD, source: isolated }, { source: inPage }].map((script) =>
      target.send('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: true }),
    ),
  ]);
