// Styles that the core adds to a page's document.
import type { PageFrames } from './page-frames';

/** Runs in the page. A site cannot forbid a sheet that is adopted, but such a sheet imports nothing. */
const ADD_STYLE = `(key, css) => {
  const removals = (globalThis.hostStyles ??= new Map());
  if (/@import/i.test(css)) {
    const element = document.createElement('style');
    element.textContent = css;
    document.documentElement.append(element);
    if (element.sheet) return void removals.set(key, () => element.remove());
    element.remove();
  }
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  document.adoptedStyleSheets.push(sheet);
  removals.set(key, () => {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((known) => known !== sheet);
  });
}`;

export function createPageStyles({ frames }: { frames: Pick<PageFrames, 'ask'> }) {
  const keys = new Set<string>();
  let lastId = 0;

  return Object.freeze({
    async insert(css: string): Promise<string> {
      const key = `style${++lastId}`;
      await frames.ask(`(${ADD_STYLE})(${JSON.stringify(key)}, ${JSON.stringify(css)})`);
      keys.add(key);
      return key;
    },
    async remove(key: string) {
      if (keys.delete(key)) await frames.ask(`globalThis.hostStyles?.get(${JSON.stringify(key)})?.()`);
    },
    /** They went with their document. */
    noteCommitted: () => keys.clear(),
  });
}
