// Makes the scripts and styles of a practice page, once in each process and only when a browser asks for them.
import { basename, resolve } from 'node:path';
import { build } from 'esbuild';
import type { PageKind } from '../model/frames';

const folder = resolve(import.meta.dirname, '..');
const bundles = new Map<PageKind, Promise<Map<string, string>>>();

/** From a file's name to its text. */
export function bundleOf(kind: PageKind): Promise<Map<string, string>> {
  const bundle = bundles.get(kind) ?? makeBundle(kind);
  bundles.set(kind, bundle);
  return bundle;
}

async function makeBundle(kind: PageKind) {
  const common = { absWorkingDir: folder, outdir: 'out', bundle: true, write: false, format: 'iife' } as const;
  const results = await Promise.all([
    build({ ...common, entryPoints: { spoil: 'page/spoil.ts', worker: 'telegram/worker.ts' } }),
    build({
      ...common,
      entryPoints: { page: `${kind}/main.ts`, style: `${kind}/style.css` },
      conditions: ['production'],
      // The page and its editors go on using the sound built-ins, under the names that spoil.ts gives them.
      define: { 'process.env.NODE_ENV': '"production"', JSON: 'soundJSON', Promise: 'soundPromise' },
      mangleProps: /^querySelector(All)?$/,
      mangleCache: { querySelector: 'soundQuerySelector', querySelectorAll: 'soundQuerySelectorAll' },
    }),
  ]);
  return new Map(results.flatMap(({ outputFiles }) => outputFiles).map(({ path, text }) => [basename(path), text]));
}
