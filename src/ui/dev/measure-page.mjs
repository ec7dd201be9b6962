// For the benchmark: how much script the page loads before it draws, and how soon it shows something. It runs in a
// plain browser, where the stand-in core answers after 30 ms.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import { build, preview } from 'vite';

const configFile = resolve(import.meta.dirname, '../vite.config.ts');

function firstScriptSize(folder) {
  const [, name] = /src="\.\/(assets\/[^"]+\.js)"/.exec(readFileSync(join(folder, 'index.html'), 'utf8'));
  const script = readFileSync(join(folder, name));
  return { scriptKiB: Math.round(script.length / 1024), gzippedKiB: Math.round(gzipSync(script).length / 1024) };
}

async function bundleStandIn() {
  const lib = { entry: resolve(import.meta.dirname, 'install-stand-in.ts'), formats: ['iife'], name: 'standInCore' };
  const [{ output }] = await build({ configFile: false, logLevel: 'error', build: { write: false, lib } });
  return output[0].code;
}

async function firstPaint(browser, address, standIn) {
  const page = await browser.newPage();
  await page.addInitScript(standIn);
  await page.goto(address);
  const paint = await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint')[0]?.startTime);
  const ms = await paint.jsonValue();
  await page.close();
  return ms;
}

/** The time is the median of the runs. */
export async function measurePage({ runs = 7, executablePath = '/usr/bin/chromium' } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'halvana-page-')); // a build of its own, which nobody replaces meanwhile
  let server;
  let browser;
  try {
    await build({ configFile, logLevel: 'error', build: { outDir: folder } });
    const standIn = await bundleStandIn();
    server = await preview({ configFile: false, build: { outDir: folder }, preview: { port: 0 } });
    browser = await chromium.launch({ executablePath, args: ['--no-sandbox'] });
    const times = [];
    for (let run = 0; run < runs; run++) times.push(await firstPaint(browser, server.resolvedUrls.local[0], standIn));
    times.sort((a, b) => a - b);
    return { ...firstScriptSize(folder), firstPaintMs: Math.round(times[runs >> 1]) };
  } finally {
    await browser?.close();
    await server?.close();
    rmSync(folder, { recursive: true, force: true });
  }
}
