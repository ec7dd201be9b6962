// Changes the settings of a service with mouse and keyboard, in the smallest window.
import assert from 'node:assert/strict';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PageTrial, tryPage } from '../../../testing/desk/try-page';
import type { createStandInCore } from '../../../testing/played-core/stand-in-core';

/**
 * Exists in the page, not in this process, so it may be used only inside functions given to
 * page.evaluate. The import above brings in just its type.
 */
declare const standIn: ReturnType<typeof createStandInCore>;

/**
 * One page serves all tests here; each begins with its own open call, which sets scene and
 * language.
 */
let trial: PageTrial;
beforeAll(async () => {
  trial = await tryPage({ width: 720, height: 540 });
});
// The question mark covers a failed beforeAll, which leaves trial unset.
afterAll(() => trial?.stop());

/**
 * Goes through the context menu of the tile. The pattern matches the English and the Indonesian
 * label, because the first test runs in both languages.
 */
async function openSettings(id: string) {
  await trial.page.locator(`[data-service-id="${id}"]`).click({ button: 'right' });
  await trial.page.getByRole('menuitem', { name: /settings|pengaturan/i }).click();
}
const chosenIcon = () => trial.page.getByTestId('service-settings').locator('header img').getAttribute('src');

// Two runs cover both themes and both languages without trying all four pairs.
for (const look of ['theme=dark&lang=id', 'theme=light&lang=en']) {
  test(`everybody can read and operate each tab: ${look}`, async () => {
    const { page, open, check } = trial;
    await open(`scene=everyday&${look}`);
    await openSettings('whatsapp-000001');
    // The second locator keeps tabs outside the dialog from being counted.
    const tabs = page.getByRole('tab', { selected: false }).and(page.locator('[role=dialog] *'));
    await page.getByRole('button', { name: /^(Rincian|Details)/ }).click();
    await check('general');
    // The count is read once, before the loop. One tab is always selected, so the number of
    // unselected ones never falls, and reading it again each round would not end. With five
    // unselected tabs, five presses reach each of them.
    for (let left = await tabs.count(); left > 0; left--) {
      // The locator is looked up anew for each press, so it starts from the tab that the last
      // press selected.
      await page.locator('[role=dialog] [role=tab][aria-selected=true]').press('ArrowDown');
      await check(`${left} tabs left`);
    }
  });
}

test('"change address" leads into the address, ready to be typed over', async () => {
  const { page, open } = trial;
  await open('scene=custom&lang=en');
  await page.getByTestId('stand-in-view').waitFor();
  // Puts the service into a failed state, in which the button to change the address is offered.
  await page.evaluate(() =>
    standIn.changeState('custom-000001', {
      status: 'error',
      error: { code: 'ERR_NAME_NOT_RESOLVED', message: '', kind: 'dns', retryAt: null },
    }),
  );
  await page.getByRole('button', { name: 'Change address' }).click();
  await page.getByTestId('service-settings').waitFor();
  // Polled, because the focus moves only after the dialog has appeared.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  // Nothing is cleared first and Enter is not pressed: the old text must be selected, and leaving
  // the field by clicking Done must save.
  await page.keyboard.type('intranet.example:8443');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByTestId('service-settings').waitFor({ state: 'detached' });
  await openSettings('custom-000001');
  // The reopened field shows the saved form, with scheme and closing slash added to what was
  // typed.
  await expect.poll(() => page.getByLabel('Address (URL)').inputValue()).toBe('https://intranet.example:8443/');
});

test('a picture becomes the icon, and what only calls itself one does not', async () => {
  const { page, open } = trial;
  await open('scene=everyday&lang=en');
  await openSettings('whatsapp-000001');
  const catalogIcon = await chosenIcon();
  const picker = page.locator('input[type=file]');

  // Name and type claim a PNG but the bytes are plain text, so the icon must stay as it was.
  await picker.setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: Buffer.from('no picture') });
  await page.getByText('This file isn’t a supported image.').waitFor();
  assert.equal(await chosenIcon(), catalogIcon);

  // As a PNG it would be more than other computers get.
  const photo = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 400 });
    const context = canvas.getContext('2d')!;
    const pixels = context.createImageData(400, 400);
    for (let offset = 0; offset < pixels.data.length; offset++) {
      // Every fourth byte is alpha and stays opaque. The others rise with the offset up to 160, as
      // 640,000 / 4,000, plus noise below 60, so they stay under 255. Noise compresses badly as
      // PNG.
      pixels.data[offset] = offset % 4 === 3 ? 255 : offset / 4_000 + Math.random() * 60;
    }
    context.putImageData(pixels, 0, 0);
    // Only plain values cross from the page to the test, so the picture travels as base64 without
    // its data prefix.
    return canvas.toDataURL('image/png').split(',')[1]!;
  });
  await picker.setInputFiles({ name: 'b.png', mimeType: 'image/png', buffer: Buffer.from(photo, 'base64') });
  await expect.poll(chosenIcon).toMatch(/^data:image\/webp;base64,/);
  const icon = page.getByTestId('service-settings').locator('header img');
  expect(await icon.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(128);

  const svg = '<svg xmlns="http://www.w3.org/2000/svg"><rect width="9" height="9"/></svg>';
  // An upper-case extension and no type at all must still be recognised, and the SVG must be kept
  // byte for byte.
  await picker.setInputFiles({ name: 'C.SVG', mimeType: '', buffer: Buffer.from(svg) });
  await expect.poll(chosenIcon).toBe(`data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`);
});

test('a dialog that a menu has opened gives the keyboard back to the tile', async () => {
  const { page, open } = trial;
  await open('scene=everyday&lang=en');
  const tile = page.locator('[data-service-id]').first();
  await tile.click({ button: 'right' });
  await page.getByRole('menuitem', { name: /Remove service/ }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // The focus may land on the tile or on something inside it; contains is true for both.
  await expect.poll(() => tile.evaluate((element) => element.contains(document.activeElement))).toBe(true);
});
