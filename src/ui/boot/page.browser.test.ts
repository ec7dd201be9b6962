// Tries the main window's page in a real browser, where a drawn page plays the native page of the active service.
import assert from 'node:assert/strict';
import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ShownPage } from '../../testing/desk/plain-browser';
import { showWindowPage } from '../../testing/desk/try-page';
import type { createStandInCore } from '../../testing/played-core/stand-in-core';

declare const standIn: ReturnType<typeof createStandInCore>;

let shown: ShownPage;
let page: Page;
let problems: string[];

beforeAll(async () => {
  shown = await showWindowPage();
});
afterAll(() => shown?.stop());
beforeEach(async () => {
  await page?.close();
  page = await shown.newPage({ viewport: { width: 1_000, height: 700 }, locale: 'id-ID' });
  problems = [];
  // A breach of the content policy is a console error too.
  page.on(
    'console',
    (message) =>
      message.type() === 'error' && !message.location().url.endsWith('/favicon.ico') && problems.push(message.text()),
  );
  page.on('pageerror', (error) => problems.push(String(error)));
});

const open = (query = '') => page.goto(`${shown.address}?${query}`);
const nativePage = () => page.getByTestId('stand-in-view');
const contentArea = () => page.getByTestId('content-area');
/** The page is told of a new place one frame after the content area has taken it. */
const expectPageInPlace = () =>
  expect
    .poll(async () => isDeepStrictEqual(await nativePage().boundingBox(), await contentArea().boundingBox()))
    .toBe(true);

test('starts in the language and theme of the settings, with the open service where the page wants it', async () => {
  await open('lang=en&theme=light');
  await nativePage().waitFor();
  await expectPageInPlace();
  const { lang, theme } = await page.evaluate(() => ({
    lang: document.documentElement.lang,
    theme: document.documentElement.dataset['theme'],
  }));
  assert.deepEqual([lang, theme], ['en', 'light']);

  await page.setViewportSize({ width: 820, height: 600 });
  await page.waitForFunction(
    () => document.querySelector<HTMLElement>('[data-testid="stand-in-view"]')!.offsetHeight < 600,
  );
  await expectPageInPlace();
  assert.deepEqual(problems, []);
});

test('the lock hides everything at once, and gives it back', async () => {
  await open();
  await nativePage().waitFor();
  await page.evaluate(() => standIn.changeLock({ configured: true, locked: true, method: 'pin' }));
  await nativePage().waitFor({ state: 'hidden' });
  assert.equal(await contentArea().count(), 0);
  await page.evaluate(() => standIn.changeLock({ locked: false }));
  await nativePage().waitFor();
});

test('a page without its way to the core says so', async () => {
  await page.addInitScript(() => Object.defineProperty(globalThis, 'hv', { value: null }));
  await open();
  await page.getByRole('alert').getByRole('button').waitFor();
});

test('the built page holds nothing of the played core', async () => {
  const folder = resolve(import.meta.dirname, '../../../dist/ui');
  const files = (await readdir(folder, { recursive: true })).filter((name) => /\.(html|js)$/.test(name));
  assert.ok(files.length > 1);
  for (const name of files)
    assert.ok(!/(stand-?in|played)-?core/i.test(await readFile(join(folder, name), 'utf8')), name);
});
