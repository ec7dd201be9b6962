// The page of the main window by itself: how much script it loads before it draws, and how soon it shows something.
// It runs in a plain browser, where the stand-in core answers after 30 ms.
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type Browser, chromium } from 'playwright-core';
import { build, preview } from 'vite';
import type { Figure } from './figure';

const uiFolder = resolve(import.meta.dirname, '../../ui');
const RUNS = 7;

/** Builds into a folder of its own, which nobody replaces meanwhile. */
export async function buildUi(folder: string) {
  const configFile = join(uiFolder, 'vite.config.ts');
  await build({ configFile, logLevel: 'error', build: { outDir: folder, emptyOutDir: true } });
}

async function firstPaint(browser: Browser, address: string, standInCore: string): Promise<number> {
  const page = await browser.newPage();
  await page.addInitScript(standInCore);
  await page.goto(address);
  const paint = await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint')[0]?.startTime);
  const ms = (await paint.jsonValue()) as number;
  await page.close();
  return ms;
}

export async function measureUiPage(folder: string, standInCore: string, browserFile: string): Promise<Figure[]> {
  const [, name = ''] = /src="\.\/(assets\/[^"]+\.js)"/.exec(readFileSync(join(folder, 'index.html'), 'utf8')) ?? [];
  const script = readFileSync(join(folder, name));
  const server = await preview({ configFile: false, build: { outDir: folder }, preview: { port: 0 } });
  const args = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const browser = await chromium.launch({ executablePath: browserFile, args });
  try {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      times.push(await firstPaint(browser, server.resolvedUrls?.local[0] ?? '', standInCore));
    }
    return [
      { name: 'script of the page before its first paint', unit: 'KiB', ours: script.length / 1_024 },
      { name: 'the same, compressed', unit: 'KiB', ours: gzipSync(script).length / 1_024 },
      { name: 'first paint of the page', unit: 'ms', ours: times.toSorted((a, b) => a - b)[RUNS >> 1]! },
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}
