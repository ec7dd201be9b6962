// Shows the page in a real browser over the stand-in core, for tests that use it as people do.
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { expect } from 'vitest';
import { id } from '../../ui/texts/id/dictionary';

const FIRST_LOAD_MS = 55_000; // the server then translates every file
const TEXT_KEY = new RegExp(`\\b(?:${Object.keys(id).join('|')})\\.[a-z]\\w+`);

export type PageTrial = Awaited<ReturnType<typeof tryPage>>;

export async function tryPage(viewport: { width: number; height: number }) {
  const axe = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
  const server = await createServer({
    configFile: resolve(import.meta.dirname, '../../ui/vite.config.ts'),
    server: { port: 0, watch: null, hmr: false }, // an edit must not load the page again during a test
    logLevel: 'error',
  });
  await server.listen();
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  const page = await browser.newPage({ viewport }); // one for all: it keeps the code it has loaded
  const address = server.resolvedUrls?.local[0];
  await page.goto(`${address}`, { timeout: FIRST_LOAD_MS });

  return {
    page,

    async open(query: string) {
      await page.goto(`${address}?${query}`);
      await page.getByTestId('content-area').waitFor();
    },

    /**
     * Whether everybody can read and operate what is shown, and every text is there: a missing one shows its key. A
     * screen may still be loading or fading in, so it is judged until it is right.
     */
    async check(screen: string) {
      await page.evaluate(axe);
      await expect.poll(() => page.evaluate(findProblems), { message: screen, interval: 200 }).toEqual([]);
      assert.equal(TEXT_KEY.exec(await page.innerText('body')), null, screen);
    },

    async stop() {
      await browser.close();
      await server.close();
    },
  };
}

/** Runs in the page. */
async function findProblems(): Promise<string[]> {
  const checker = (globalThis as unknown as { axe: typeof import('axe-core') }).axe;
  const { violations } = await checker.run(
    // The initials on an icon only repeat its name.
    { include: ['main', '[role=dialog]'], exclude: ['[data-testid=account-initials]'] },
    { runOnly: ['wcag2a', 'wcag2aa', 'wcag21aa'] },
  );
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
}
