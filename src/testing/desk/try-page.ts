// Shows the built page in a real browser over the stand-in core, for tests that use it as people do.
import assert from 'node:assert/strict';
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { id } from '../../ui/texts/id/dictionary';
import { bundleStandInCore } from '../played-core/bundle';
import { findAccessProblems } from './accessibility';
import { showBuiltPage } from './plain-browser';

const TEXT_KEY = new RegExp(`\\b(?:${Object.keys(id).join('|')})\\.[a-z]\\w+`);

export type PageTrial = Awaited<ReturnType<typeof tryPage>>;

export const showWindowPage = async () =>
  showBuiltPage(resolve(import.meta.dirname, '../../../dist/ui'), await bundleStandInCore());

/**
 * Whether everybody can read and operate what is shown, and every text is there: a missing one shows its key. A
 * screen may still be loading or fading in, so it is judged until it is right. For the real application's `ui` too.
 */
export async function checkScreen(page: Page, screen: string, areas = ['main', '[role=dialog]']) {
  await expect.poll(() => findAccessProblems(page, areas), { message: screen, interval: 200 }).toEqual([]);
  assert.equal(TEXT_KEY.exec(await page.innerText('body')), null, screen);
}

export async function tryPage(viewport: { width: number; height: number }) {
  const shown = await showWindowPage();
  const page = await shown.newPage({ viewport });
  return {
    page,
    async open(query: string) {
      await page.goto(`${shown.address}?${query}`);
      await page.getByTestId('content-area').waitFor();
    },
    check: (screen: string) => checkScreen(page, screen),
    stop: shown.stop,
  };
}
