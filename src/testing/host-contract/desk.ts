// What the contract tests need of a desktop: the host itself, two sites, and somebody who acts inside a page.
import type { Host, Page } from '../../host/api';

export type ContractDesk = {
  host: Host;
  /** Two sites with the pages "/", "/next" and "/other"; each is titled like its path, "/" is "home". */
  sites: { first: string; second: string };
  /** An address that cannot be loaded. */
  brokenAddress: string;
  act(page: Page): PageActor;
};

/** What a site or a person does in a page, as the page's own script would. */
export type PageActor = {
  navigate(address: string): Promise<unknown>;
  pushAddress(address: string): Promise<unknown>;
  openWindow(address: string): Promise<unknown>;
  message(name: string, ...words: unknown[]): Promise<unknown>;
  request(name: string, ...words: unknown[]): Promise<unknown>;
  question(name: string, ...words: unknown[]): Promise<unknown>;
  /** All that the core has sent to this document under that name. */
  received(name: string): Promise<unknown[]>;
  setTitle(title: string): Promise<unknown>;
};

export async function until(isSo: () => unknown, what: string, limitMs = 10_000): Promise<void> {
  const startedAt = performance.now();
  while (!(await isSo())) {
    if (performance.now() - startedAt > limitMs) throw new Error(`never came: ${what}`);
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
}

/** A view in a window, and the names of its page's events in their order. */
export function openView({ host }: ContractDesk, partition: string) {
  const window = host.createWindow({ kind: 'main', bounds: { width: 900, height: 700 } });
  const view = host.createView({ partition, firstScript: 'service-page' });
  window.addView(view);
  view.setBounds({ x: 0, y: 40, width: 800, height: 600 });
  view.setVisible(true);
  const { page } = view;
  const events: string[] = [];
  page.onNavigationStarted(({ isMainFrame }) => isMainFrame && events.push('started'));
  page.onCommitted(() => events.push('committed'));
  page.onNavigatedInPage(() => events.push('in page'));
  page.onDocumentReady(() => events.push('ready'));
  page.onLoadFinished(() => events.push('finished'));
  page.onLoadFailed(() => events.push('failed'));
  page.onLoadingStopped(() => events.push('stopped'));
  page.onDestroyed(() => events.push('destroyed'));
  return { window, view, page, events, close: () => window.destroy() };
}

/** Of a page that nobody sees: it draws only for whoever captures it. */
export const isDrawing = (page: Page) =>
  page.mainFrame!.run(
    'new Promise((done) => { requestAnimationFrame(() => done(true)); setTimeout(done, 500, false); })',
  );
