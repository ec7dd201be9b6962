/*
 * Opens the built index page in a real Chromium and checks its content policy from both sides:
 * loading must log no refusal, and an inline script added afterwards must be refused. Every
 * request of the tab is intercepted and answered in process by the page server, so no network is
 * involved. The console listener is attached before navigation, because refusals logged during
 * loading would otherwise be lost.
 */
import assert from 'node:assert/strict';
import { resolve } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { nullLogger } from '../../base/logging/logger';
import { createPageServer } from './page-server';
import { APP_INDEX_URL, APP_ORIGIN, UI_SITE } from './page-sites';

const SITE = 'https://hv.app-page.invalid'; // a plain browser does not know the scheme
const rootFolder = resolve(import.meta.dirname, '../../../../dist/ui');

let browser: Browser;
beforeAll(async () => {
  const executablePath = process.env['HV_BROWSER'] ?? '/usr/bin/chromium';
  browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] });
});
// The browser is still undefined here when the launch failed.
afterAll(() => browser?.close());

test('the built page runs within its content policy, and the policy holds', async () => {
  const page = await browser.newPage();
  const serve = createPageServer(UI_SITE, { rootFolder, log: nullLogger });
  await page.route('**', async (route) => {
    const request = route.request();
    const url = request.url().replace(SITE, APP_ORIGIN);
    const { status, headers, body } = await serve({ url, method: request.method(), headers: [] });
    await route.fulfill({ status, headers: Object.fromEntries(headers), body: Buffer.from(body) });
  });
  const refusals: string[] = [];
  page.on('console', (message) => {
    if (/Content Security Policy/i.test(message.text())) refusals.push(message.text());
  });

  const answer = await page.goto(APP_INDEX_URL.replace(APP_ORIGIN, SITE));
  assert.equal(answer?.status(), 200);
  await page.locator('#root > *').first().waitFor({ state: 'attached' });
  assert.deepEqual(refusals, []);

  // The violation event settles the promise with the directive's name; without a refusal it would
  // stay pending and the test would time out.
  const isStopped = await page.evaluate(`new Promise((resolve) => {
    document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) => resolve(effectiveDirective));
    const script = document.createElement('script');
    script.textContent = 'window.hasRun = true';
    document.head.append(script);
  })`);
  // Browsers may report script-src-elem for an inline script element, so just the start is
  // compared.
  assert.match(String(isStopped), /^script-src/);
});
