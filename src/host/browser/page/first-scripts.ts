// The scripts that run in a view's documents before the page's own code, put together from the built bundles.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { FirstScriptName, PageSettings } from '../../api';
import type { PageHostOptions } from '../../in-page/page-wire';
import { readScript } from '../engine';

export type PageScript = { source: string; worldName?: string };
export type FirstScripts = {
  /** "" is the page's own world, where the scripts of the application's own pages run. */
  worldOf(settings: PageSettings): string;
  listFor(settings: PageSettings, options: Omit<PageHostOptions, 'isOwnPage' | 'hasSpellCheck'>): PageScript[];
  /** Only for the pages that need it. */
  rtcGuard(): string;
  /** For the service workers of all sites. */
  serviceWorker(): string;
};

const OWN_PAGES: ReadonlySet<FirstScriptName | undefined> = new Set<FirstScriptName>([
  'main-window',
  'encoder',
  'picker',
]);
/** No page can see its name. Whatever runs beside a page's code shares this one: each world costs memory in every frame. */
export const ISOLATED_WORLD = 'halvana';

export function createFirstScripts({ distFolder }: { distFolder: string }): FirstScripts {
  const sources = new Map<string, string>();
  const read = (name: string, isOptional = false): string => {
    const known = sources.get(name);
    if (known !== undefined) return known;
    const file = join(distFolder, 'page-scripts', `${name}.js`);
    const source = isOptional && !existsSync(file) ? '' : readFileSync(file, 'utf8');
    sources.set(name, source);
    return source;
  };
  const worldOf = ({ firstScript }: PageSettings) => (OWN_PAGES.has(firstScript) ? '' : ISOLATED_WORLD);

  return Object.freeze({
    worldOf,
    rtcGuard: () => readScript(join(distFolder, 'host'), 'rtc-guard'),
    serviceWorker: () => `(() => {\n${read('service-worker', true)}\n})()`,
    listFor(settings, options) {
      const { firstScript, hasSpellCheck } = settings;
      const worldName = worldOf(settings) || undefined;
      const start = JSON.stringify({ ...options, isOwnPage: worldName === undefined, hasSpellCheck });
      const own = firstScript ? read(firstScript) : '';
      // The bundles set variables at their top: each stays inside a function of its own.
      const run = (script: string, ...words: string[]) =>
        `(() => {\n${readScript(join(distFolder, 'host'), script)}\n;__script.start(${words.join()})\n})();`;
      // A site may capture from any of its frames, each by the code in it.
      const siteEvent = worldName === undefined ? null : `'${options.receiver}:capture'`;
      const source = `(() => {
${readScript(join(distFolder, 'host'), 'page-host')}
;const host = __script.start(${start});
${siteEvent ? run('display-media', 'host.pageHost', siteEvent) : ''}
host.runFirstScript((pageHost) => {
${firstScript === 'encoder' ? run('display-media', 'pageHost', 'null') : ''}${own}
});})()`;
      if (siteEvent === null) return [{ source }];
      const guards = firstScript ? read(`${firstScript}-guards`, true) : '';
      return [
        { source, worldName },
        {
          source: `(() => {
${run('site-windows', `'${options.receiver}'`)}
${run('site-display-media', siteEvent)}
${guards}
})()`,
        },
      ];
    },
  });
}
