// Opens the dialogs of the main window with mouse and keyboard, and has each checked for those who cannot see it or use
// a mouse.
import assert from 'node:assert/strict';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PageTrial, tryPage } from '../../../testing/desk/try-page';

let trial: PageTrial;
let page: Page;
beforeAll(async () => {
  // All tests share this one page, and each opens its own scene first.
  trial = await tryPage({ width: 720, height: 540 });
  page = trial.page;
});
// The `?.` matters when the setup itself failed and `trial` was never assigned.
afterAll(() => trial?.stop());

/**
 * Each of these opens by its keys alone and closes with Escape, which the loops below depend on.
 */
const DIALOGS = [
  { keys: 'Control+k', testId: 'palette' },
  { keys: 'F1', testId: 'shortcuts-help' },
  { keys: 'Shift+Escape', testId: 'task-manager' },
  { keys: 'Control+j', testId: 'downloads-panel' },
];
// Two runs cover both themes and both languages, though not all four combinations.
for (const look of ['theme=dark&lang=id', 'theme=light&lang=en']) {
  test(`everybody can read and operate the dialogs: ${look}`, async () => {
    await trial.open(`scene=downloads&${look}`);
    const opener = page.getByTestId('search-button');
    for (const { keys, testId } of DIALOGS) {
      await opener.focus();
      await page.keyboard.press(keys);
      await page.getByTestId(testId).waitFor();
      await trial.check(testId);
      await page.keyboard.press('Escape');
      // Waits until the dialog has left the page, so that the next round does not begin with the
      // old one still fading out.
      await page.getByTestId(testId).waitFor({ state: 'detached' });
    }
    await page.keyboard.press('Control+k');
    await page.getByTestId('palette').waitFor();
    // Typed in both runs, so the palette has to find the command by these Indonesian words in
    // English as well.
    await page.keyboard.type('workspace baru');
    await page.keyboard.press('Enter');
    await page.getByTestId('workspace-editor').waitFor();
    await trial.check('workspace editor');
    await page.getByRole('radio', { name: 'Emoji' }).click();
    await trial.check('emoji');
  });
}

test('a workspace is made from the keyboard alone, and then shown with its services', async () => {
  await trial.open('scene=everyday&lang=en');
  await page.keyboard.press('Control+k');
  await page.getByTestId('palette').waitFor();
  await page.keyboard.type('new workspace');
  await page.keyboard.press('Enter');
  await page.getByLabel('Name', { exact: true }).waitFor();
  // Keys go to whatever has the focus. Typing before the field has it would lose letters.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  await page.keyboard.type('Family');
  await page.getByRole('checkbox', { name: 'Telegram' }).press('Space');
  await page.getByLabel('Name', { exact: true }).press('Enter');
  await page.getByTestId('workspace-editor').waitFor({ state: 'detached' });
  // Only Telegram was ticked, so a count of one shows that the view has switched to the new
  // workspace and that the service has moved into it.
  await expect.poll(() => page.locator('[data-service-id]').count()).toBe(1);
  await page.locator('[data-service-id="telegram-000003"][aria-selected=true]').waitFor();
});

test('what was typed into a form outlives whatever opens over it, and a slip of the mouse', async () => {
  await trial.open('scene=everyday&lang=en');
  await page.getByTestId('add-service-button').click();
  await page.getByRole('button', { name: 'Mattermost' }).click();
  const address = page.getByLabel('Server address');
  await address.fill('chat.toko.example');
  // The settings are added here because they, too, must open above a half-filled form and not in
  // its place.
  for (const { keys, testId } of [...DIALOGS, { keys: 'Control+,', testId: 'settings' }]) {
    await page.keyboard.press(keys);
    const dialog = page.getByTestId(testId);
    // Escape must reach the upper dialog. Pressed before the focus has moved there, it would go to
    // the form below.
    await expect.poll(() => dialog.evaluate((element) => element.contains(document.activeElement))).toBe(true);
    await page.keyboard.press('Escape');
    await dialog.waitFor({ state: 'detached' });
    const hasFocus = () => address.evaluate((field) => field === document.activeElement);
    // The focus has to come back to the very field that was being filled in. The message names the
    // dialog after which it did not.
    await expect.poll(hasFocus, { message: testId }).toBe(true);
  }
  // A press near the left edge, beside the form. Like the Escape below, it must leave the
  // half-filled form open; only its own button closes it.
  await page.mouse.click(4, 300);
  assert.equal(await address.inputValue(), 'chat.toko.example');
  await page.keyboard.press('Escape');
  assert.equal(await address.inputValue(), 'chat.toko.example');
  await page.getByTestId('add-service').getByRole('button', { name: 'Close' }).click();
  await page.getByTestId('add-service').waitFor({ state: 'detached' });
});

/** Without the wait until the element takes it, like a person. */
async function mouseClickOn(element: Locator) {
  // Measured ahead of time, so that the returned function can click at once. It aims at the
  // middle: a box at x 10 with a width of 40 is clicked at x 30.
  const box = await element.boundingBox();
  assert(box);
  return () => page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
}

test('a click beside a dialog that still fades away counts', async () => {
  await trial.open('scene=everyday&lang=en');
  // Stretches the closing animation to two seconds, which leaves time to act while the dialog is
  // still fading.
  await page.addStyleTag({ content: '[data-state=closed] { animation-duration: 2s !important }' });
  // Each round has its own service, because a tile that is already selected could not show that
  // the click counted.
  for (const [keys, testId, service] of [
    ['Control+k', 'palette', 'telegram-000003'],
    ['Control+Comma', 'settings', 'gmail-000005'],
  ] as const) {
    const tile = page.locator(`[data-service-id=${service}]`);
    const clickTile = await mouseClickOn(tile);
    await page.keyboard.press(keys);
    const dialog = page.getByTestId(testId);
    await dialog.waitFor();
    // Presses Escape anew on each poll and returns the state right after it, until the dialog has
    // taken the key.
    const close = async () => {
      await page.keyboard.press('Escape');
      return dialog.getAttribute('data-state');
    };
    await expect.poll(close).toBe('closed'); // it has no ear for keys until it is drawn
    await clickTile();
    await expect.poll(() => tile.getAttribute('aria-selected')).toBe('true');
    // The dialog is still in the page and still closing, which shows that the click landed during
    // the fade and not after it.
    assert.equal(await dialog.getAttribute('data-state'), 'closed');
  }
});

test('a dialog that is opened again while it still fades away stays open and has the cursor', async () => {
  await trial.open('scene=everyday&lang=en');
  await page.addStyleTag({ content: '[data-state=closed] { animation-duration: 2s !important }' });
  const palette = page.getByTestId('palette');
  const search = page.getByPlaceholder('Type a service name');
  // Going through both openers twice gives four openings. From the second on, the palette is still
  // fading from the round before, so mouse and keyboard are each tried on a closing dialog.
  const openers = [await mouseClickOn(page.getByTestId('search-button')), () => page.keyboard.press('Control+k')];
  for (const open of [...openers, ...openers]) {
    await open();
    await expect.poll(() => palette.getAttribute('data-state')).toBe('open');
    await page.keyboard.type('tele');
    await page.waitForTimeout(50); // a click is taken for one beside the dialog only after its own turn
    assert.deepEqual([await palette.getAttribute('data-state'), await search.inputValue()], ['open', 'tele']);
    await page.keyboard.press('Escape');
    assert.equal(await palette.getAttribute('data-state'), 'closed');
  }
});

test('the find bar keeps the focus that the palette gave it', async () => {
  await trial.open('scene=everyday&lang=en');
  // Gives the palette an element to return the focus to. That return is what could take the cursor
  // from the find bar.
  await page.locator('[data-service-id]').first().focus();
  await page.keyboard.press('Control+k');
  await page.getByTestId('palette').waitFor();
  await page.keyboard.type('find');
  await page.keyboard.press('Enter');
  await page.getByTestId('palette').waitFor({ state: 'detached' });
  await page.waitForTimeout(100); // the palette would take it back only now
  // Typed without choosing a field first, so the word arrives in the find bar only if that still
  // has the focus.
  await page.keyboard.type('order');
  await expect.poll(() => page.getByRole('textbox', { name: /^Find in/ }).inputValue()).toBe('order');
});

test('the downloads button closes the panel that it opened, and has the focus again', async () => {
  await trial.open('scene=downloads&lang=en');
  const button = page.getByTestId('downloads-button');
  const panel = page.getByTestId('downloads-panel');
  await button.click();
  await panel.waitFor();
  await button.click();
  await panel.waitFor({ state: 'detached' });
  // The press on the button is also a press outside the panel. If it closed the panel and then
  // opened it again, the panel would be back by the end of this wait.
  await page.waitForTimeout(200);
  assert.equal(await panel.count(), 0);
  await button.press('Enter');
  await panel.waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => button.evaluate((element) => element === document.activeElement)).toBe(true);
});
