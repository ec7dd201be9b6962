// The installed browser by itself, without a window, and a built page served to it.
import { type BrowserContextOptions, chromium } from 'playwright-core';
import { preview } from 'vite';
import { findBrowser } from '../../host/browser/process/find-browser';

export type ShownPage = Awaited<ReturnType<typeof showBuiltPage>>;

/** With an `environment` it opens a window on that desktop, and follows its settings. */
export const launchPlainBrowser = (args: string[] = [], environment?: NodeJS.ProcessEnv) =>
  chromium.launch({
    ...(environment && { headless: false, env: environment as Record<string, string> }),
    args,
    executablePath: findBrowser({ platform: process.platform, environment: process.env }).file,
  });

/** `firstScript` runs in each page before the page's own code. */
export async function showBuiltPage(folder: string, firstScript = '') {
  const [server, browser] = await Promise.all([
    preview({ configFile: false, build: { outDir: folder }, preview: { host: '127.0.0.1', port: 0 } }),
    launchPlainBrowser(),
  ]);
  return {
    address: server.resolvedUrls!.local[0]!,
    /** Empty, with a storage of its own. */
    async newPage(options?: BrowserContextOptions) {
      const page = await browser.newPage(options);
      await page.addInitScript(firstScript);
      return page;
    },
    async stop() {
      await browser.close();
      await server.close();
    },
  };
}
