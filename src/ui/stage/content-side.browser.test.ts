// Goes through the content side of the window as people do, and has every screen checked for those who cannot see it
// or use a mouse.
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { resolve } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

const axe = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
let server: ViteDevServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  server = await createServer({
    configFile: resolve(import.meta.dirname, '../vite.config.ts'),
    server: { port: 0, watch: null, hmr: false }, // an edit must not load the page again during a test
    logLevel: 'error',
  });
  await server.listen();
  browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
});
afterAll(async () => {
  await browser?.close();
  await server?.close();
});
beforeEach(async () => {
  await page?.close();
  page = await browser.newPage({ viewport: { width: 1_000, height: 700 } });
});

async function open(query: string) {
  await page.goto(`${server.resolvedUrls?.local[0]}?${query}`);
  await page.getByTestId('content-area').waitFor();
}

/** What is still fading in has no colours to judge. */
const settle = () =>
  page.waitForFunction(() =>
    document.getAnimations().every(({ effect, playState }) => {
      return playState === 'finished' || effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
    }),
  );

/** Also finds texts that the dictionary lacks: those show their key. */
async function check(screen: string) {
  await settle();
  await page.evaluate(axe);
  const problems = await page.evaluate(async () => {
    const checker = (globalThis as unknown as { axe: typeof import('axe-core') }).axe;
    const { violations } = await checker.run(
      // The initials on an icon only repeat its name.
      { include: ['main', '[role=dialog]'], exclude: ['[data-testid=account-initials]'] },
      { runOnly: ['wcag2a', 'wcag2aa', 'wcag21aa'] },
    );
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
  });
  assert.deepEqual(problems, [], screen);
  const keys = /\b(?:content|topbar|home|addService|workspaces|status|find)\.[a-z]\w+/.exec(
    await page.innerText('body'),
  );
  assert.equal(keys, null, screen);
}

const LOOKS = ['theme=dark&lang=id', 'theme=light&lang=en'];
const pageOfService = () => page.getByTestId('stand-in-view');

test('everything that can be the matter with a service has its place', async () => {
  const panels = [
    ...[undefined, 'disabled', 'sleeping', undefined, 'error', 'error'],
    ...[undefined, 'service-locked', 'transfer', 'ai-busy', undefined],
  ];
  for (const [half, look] of LOOKS.entries()) {
    await open(`scene=troubles&${look}`);
    const tiles = page.locator('[data-service-id]');
    assert.equal(await tiles.count(), panels.length);
    for (const [place, panel] of panels.entries()) {
      await tiles.nth(place).press('Enter');
      await page.locator(`[data-service-id][aria-selected=true] >> nth=0`).waitFor();
      const stage = page.getByTestId('service-stage');
      await expect.poll(() => stage.getAttribute('data-panel')).toBe(panel ?? null);
      if (place % 2 === half) await check(`${look}: ${panel} ${place}`);
    }
  }
});

test('the home screen and its dialogs can be read and operated by everybody', async () => {
  for (const look of LOOKS) {
    await open(`scene=home&${look}`);
    await check(`home ${look}`);
    await page
      .getByTestId('home-screen')
      .getByRole('button', { name: /Tambah layanan|Add service/ })
      .click();
    await page.getByTestId('add-service').waitFor();
    await check(`catalog ${look}`);
    await page.getByRole('button', { name: /Layanan kustom|Custom service/ }).click();
    await check(`form ${look}`);
  }
});

test('a new user adds a first service without touching the mouse', async () => {
  await open('scene=empty&lang=en');
  await check('welcome');
  await page.getByTestId('onboarding').getByRole('button', { name: 'Add service' }).press('Enter');
  await page.getByTestId('add-service').waitFor();
  await page.keyboard.type('teleg');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Set up Telegram' }).waitFor();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('Family');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Family', level: 1 }).waitFor();
  await pageOfService().waitFor();
  assert.equal(await page.getByTestId('add-service').count(), 0);
});

test('Enter wakes a sleeping service, but not while something else has the focus', async () => {
  await open('scene=troubles');
  await page.locator('[data-service-id]').nth(2).press('Enter');
  const stage = page.getByTestId('service-stage');
  await expect.poll(() => stage.getAttribute('data-panel')).toBe('sleeping');
  await page.getByTestId('search-button').focus();
  await page.keyboard.press('Shift+Enter');
  assert.equal(await stage.getAttribute('data-status'), 'hibernated');
  await page.locator('[data-service-id]').nth(2).press('Enter');
  await expect.poll(() => stage.getAttribute('data-status')).toBe('ready');
});
