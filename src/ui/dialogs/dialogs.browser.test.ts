// Opens the dialogs of the main window with mouse and keyboard, and has each checked for those who cannot see it or use
// a mouse.
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { resolve } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';

/**
 * Read as text and not imported, because it has to run inside the page, where check() evaluates
 * it. An ES module has no require of its own, so createRequire makes one to find the file in the
 * installed package.
 */
const axe = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
let server: ViteDevServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  // Port 0 lets the system pick a free port. With no watching and no hot reload, a file saved
  // during the run cannot reload the page in the middle of a test.
  server = await createServer({
    configFile: resolve(import.meta.dirname, '../vite.config.ts'),
    server: { port: 0, watch: null, hmr: false },
    logLevel: 'error',
  });
  // resolvedUrls is filled only once the server listens, and open() builds every address from it.
  await server.listen();
  browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  page = await browser.newPage({ viewport: { width: 720, height: 540 } }); // one for all: it keeps the code it has loaded
});
afterAll(async () => {
  // Either one is still undefined if beforeAll failed before reaching it, hence the optional
  // calls.
  await browser?.close();
  await server?.close();
});

/**
 * The query picks the scene, the theme and the language. Each call loads the page anew, so a test
 * does not inherit the dialogs or focus of the one before, although all share one page. Waiting
 * for the content area keeps the first key press from coming before the page is drawn.
 */
async function open(query: string) {
  await page.goto(`${server.resolvedUrls?.local[0]}?${query}`);
  await page.getByTestId('content-area').waitFor();
}

/** What is still fading in has no colours to judge. */
const settle = () =>
  page.waitForFunction(() =>
    document.getAnimations().every(({ effect, playState }) => {
      // An animation that repeats forever never finishes: its end time is Infinity. Without this
      // exception the wait would run into its timeout wherever one is on the page.
      return playState === 'finished' || effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
    }),
  );

/**
 * Lets the fades end, puts axe into the page and runs it there on the open dialog. The name given
 * as screen only labels the failure.
 */
async function check(screen: string) {
  await settle();
  // Loading a page drops its globals, so axe is put in again for every check instead of once. It
  // leaves itself on globalThis, where the next call picks it up.
  await page.evaluate(axe);
  const problems = await page.evaluate(async () => {
    const checker = (globalThis as unknown as { axe: typeof import('axe-core') }).axe;
    const { violations } = await checker.run('[role=dialog]', { runOnly: ['wcag2a', 'wcag2aa', 'wcag21aa'] });
    // One line for each offending element and not for each rule, so that the failed comparison
    // with the empty list shows the markup to look for.
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
  });
  assert.deepEqual(problems, [], screen);
}

const DIALOGS = [
  { keys: 'Control+k', testId: 'palette' },
  { keys: 'F1', testId: 'shortcuts-help' },
  { keys: 'Control+j', testId: 'downloads-panel' },
];
// Two looks cover both themes and both languages without running all four pairs.
for (const look of ['theme=dark&lang=id', 'theme=light&lang=en']) {
  test(`everybody can read and operate the dialogs: ${look}`, async () => {
    await open(`scene=downloads&${look}`);
    const opener = page.getByTestId('search-button');
    for (const { keys, testId } of DIALOGS) {
      // Gives each round the same starting point: the keys are pressed with the focus on a button
      // of the page.
      await opener.focus();
      await page.keyboard.press(keys);
      await page.getByTestId(testId).waitFor();
      await check(testId);
      await page.keyboard.press('Escape');
      // The next dialog may open only when this one has left the page, or check() would find two
      // of them.
      await page.getByTestId(testId).waitFor({ state: 'detached' });
    }
    await page.keyboard.press('Control+k');
    await page.getByTestId('palette').waitFor();
    // Indonesian words, typed under the English look as well: the palette finds commands by the
    // texts of both languages.
    await page.keyboard.type('workspace baru');
    await page.keyboard.press('Enter');
    await page.getByTestId('workspace-editor').waitFor();
    await check('workspace editor');
    await page.getByRole('radio', { name: 'Emoji' }).click();
    // The radio button changes what the editor shows, so the same dialog is checked a second time.
    await check('emoji');
  });
}

test('a workspace is made from the keyboard alone, and then shown with its services', async () => {
  await open('scene=everyday&lang=en');
  await page.keyboard.press('Control+k');
  await page.getByTestId('palette').waitFor();
  await page.keyboard.type('new workspace');
  await page.keyboard.press('Enter');
  await page.getByLabel('Name', { exact: true }).waitFor();
  // The focus may arrive after the field is drawn. Typing sooner would send the first letters
  // elsewhere.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  await page.keyboard.type('Family');
  await page.getByRole('checkbox', { name: 'Telegram' }).press('Space');
  // Enter is pressed in the name field, so this also proves that the form can be sent from there,
  // without reaching for a button.
  await page.getByLabel('Name', { exact: true }).press('Enter');
  await page.getByTestId('workspace-editor').waitFor({ state: 'detached' });
  // Only Telegram was ticked, so one service is left in view, and the next line wants it selected
  // too.
  await expect.poll(() => page.locator('[data-service-id]').count()).toBe(1);
  await page.locator('[data-service-id="telegram-000003"][aria-selected=true]').waitFor();
});

test('the find bar keeps the focus that the palette gave it', async () => {
  await open('scene=everyday&lang=en');
  // Gives the palette an element to which it could return the focus when it closes. The command
  // must win over that.
  await page.locator('[data-service-id]').first().focus();
  await page.keyboard.press('Control+k');
  await page.getByTestId('palette').waitFor();
  await page.keyboard.type('find');
  await page.keyboard.press('Enter');
  await page.getByTestId('palette').waitFor({ state: 'detached' });
  await page.waitForTimeout(100); // the palette would take it back only now
  // Typed at whatever has the focus, without picking a field, so the text reaches the find bar
  // only if the focus stayed there.
  await page.keyboard.type('order');
  await expect.poll(() => page.getByRole('textbox', { name: /^Find in/ }).inputValue()).toBe('order');
});

test('the downloads button closes the panel that it opened, and has the focus again', async () => {
  await open('scene=downloads&lang=en');
  const button = page.getByTestId('downloads-button');
  const panel = page.getByTestId('downloads-panel');
  await button.click();
  await panel.waitFor();
  await button.click();
  await panel.waitFor({ state: 'detached' });
  // A panel that closed on the press and opened again on the click would be back by now. The count
  // after the pause rules that out.
  await page.waitForTimeout(200);
  assert.equal(await panel.count(), 0);
  await button.press('Enter');
  await panel.waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => button.evaluate((element) => element === document.activeElement)).toBe(true);
});
