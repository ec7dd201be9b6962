import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { MenuItem, MenuRequest } from './menu-layer';
import type { MessageBoxRequest } from './message-box-layer';

type Layers = {
  showMenu(request: MenuRequest): Promise<number | null>;
  showMessageBox(request: MessageBoxRequest): Promise<unknown>;
  closeMessageBox(id: number): void;
};
declare const layers: Layers;

let browser: Browser;
let page: Page;
beforeAll(async () => {
  const lib = { entry: 'src/host/in-page/desktop-functions.ts', formats: ['iife' as const], name: 'functions' };
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib },
  })) as Rollup.RollupOutput[] as [Rollup.RollupOutput];
  browser = await chromium.launch({
    executablePath: process.env['HV_BROWSER'] ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
  page = await browser.newPage({ viewport: { width: 800, height: 500 } });
  await page.setContent('<input id="chat">');
  await page.addScriptTag({ content: `${output[0].code};var layers = functions.createDesktopFunctions(() => {})` });
  await page.addScriptTag({ path: 'node_modules/axe-core/axe.min.js' });
});
afterAll(() => browser?.close());
beforeEach(() => page.focus('#chat'));
