// The page of the main window by itself: how much script it loads before it draws, and how soon it shows something.
// It runs in a plain browser, where the stand-in core answers after 30 ms.
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import { type ShownPage, showBuiltPage } from '../desk/plain-browser';
import { bundleStandInCore } from '../played-core/bundle';
import { type Figure, median } from './figure';

const folder = resolve(import.meta.dirname, '../../../dist/ui');
const RUNS = 7;

async function firstPaint(shown: ShownPage): Promise<number> {
  const page = await shown.newPage();
  await page.goto(shown.address);
  const paint = await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint')[0]?.startTime);
  const ms = (await paint.jsonValue()) as number;
  await page.close();
  return ms;
}

export async function measure(): Promise<Figure[]> {
  const [, name = ''] = /src="\.\/(assets\/[^"]+\.js)"/.exec(readFileSync(join(folder, 'index.html'), 'utf8')) ?? [];
  const script = readFileSync(join(folder, name));
  const shown = await showBuiltPage(folder, await bundleStandInCore());
  try {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) times.push(await firstPaint(shown));
    return [
      { name: 'script of the page before its first paint', unit: 'KiB', ours: script.length / 1_024 },
      { name: 'the same, compressed', unit: 'KiB', ours: gzipSync(script).length / 1_024 },
      { name: 'first paint of the page', unit: 'ms', ours: median(times) },
    ];
  } finally {
    await shown.stop();
  }
}
