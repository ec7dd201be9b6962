// Tries the window on a small screen whose owner reads large text: no question and no letter may lie out of reach.
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import type { ShownPage } from '../../testing/desk/plain-browser';
import { showWindowPage } from '../../testing/desk/try-page';

declare const hv: UiBridge;

let shown: ShownPage;
let page: Page;

beforeAll(async () => {
  shown = await showWindowPage();
});
afterAll(() => shown?.stop());
beforeEach(async () => {
  page = await shown.newPage({ viewport: { width: 683, height: 384 } });
});
afterEach(() => page.close());

const open = (scene: string) => page.goto(`${shown.address}?lang=en&scene=${scene}`);

const isFocusSeen = () =>
  page.evaluate(() => {
    const { activeElement } = document;
    const { left, top, width, height } = activeElement!.getBoundingClientRect();
    return activeElement!.contains(document.elementFromPoint(left + width / 2, top + height - 4));
  });

test('the first steps show what has the focus, and each begins at its top', async () => {
  await open('empty');
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByPlaceholder('Search services').waitFor();
  for (let service = 0; service < 7; service++) {
    await page.keyboard.press('Tab');
    await expect.poll(isFocusSeen).toBe(true);
  }
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: 'Add 1 service' }).click();
  const heading = (await page.getByRole('heading', { name: 'all set' }).boundingBox())!;
  expect(heading.y).toBeGreaterThan(80);
});

test('of many notices at once, the last can be answered, too', async () => {
  await page.setViewportSize({ width: 683, height: 140 }); // as if more notices stood above
  await open('calls');
  const notices = page.getByTestId('call-banner');
  await notices.first().hover();
  await page.mouse.wheel(0, 300);
  const end = async () => {
    const { y, height } = (await notices.nth(1).boundingBox())!;
    return y + height;
  };
  await expect.poll(end).toBeLessThanOrEqual(140);
});

test('what is typed while the assistant works in a service can be read', async () => {
  await open('troubles');
  await page.evaluate(() => hv.invoke('services:activate', 'telegram-00000b'));
  const field = page.getByRole('textbox', { name: 'Dipakai AI' });
  await field.fill('A line');
  expect(await field.evaluate((box) => box.clientHeight - box.scrollHeight)).toBe(0);
});
