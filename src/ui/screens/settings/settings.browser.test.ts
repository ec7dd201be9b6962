// Finds and changes settings with mouse and keyboard, in a large and in the smallest window.
import assert from 'node:assert/strict';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PageTrial, tryPage } from '../../../testing/desk/try-page';

/**
 * Drives the settings in a real page, for what needs true layout, focus, animation and key events.
 * One trial is started for the whole file and its page is shared, so each test opens its own scene
 * first. The window size is not reset in between: a test that does not set it gets the one from
 * the test before. Where the page changes over time, the tests poll instead of reading once.
 */
let trial: PageTrial;
beforeAll(async () => {
  trial = await tryPage({ width: 1100, height: 640 });
});
// The optional call covers a start that failed, in which case there is no trial to stop.
afterAll(() => trial?.stop());

/**
 * A function, because `trial` is still empty when the file is read and only gets its value in
 * `beforeAll`.
 */
const sheet = () => trial.page.getByTestId('settings');

// Two runs cover both themes, both languages and both layouts: 1100 px shows the full navigation,
// while 720 lies below the limit of 760 and shows only icons.
for (const [look, width] of [
  ['theme=dark&lang=id', 1100],
  ['theme=light&lang=en', 720],
] as const) {
  test(`everybody can read and operate each page: ${look}, ${width} px`, async () => {
    const { page, open, check } = trial;
    await page.setViewportSize({ width, height: 540 });
    await open(`scene=everyday&${look}`);
    await page.getByTestId('sidebar-settings').click();
    // A page can have a tab strip of its own, so the first tab list is taken, which is the
    // navigation.
    const navigation = sheet().getByRole('tablist').first().getByRole('tab');
    // The count is read again on each round, so sections that appear late are visited too.
    for (let place = 0; place < (await navigation.count()); place++) {
      await navigation.nth(place).click();
      const name = `${await navigation.nth(place).textContent()}`;
      await check(name);
      // Looks for an unselected tab inside the page. Pages without a strip have none and are
      // checked once.
      const others = sheet().getByRole('tabpanel').first().getByRole('tab', { selected: false });
      if (await others.count()) {
        await others.first().click();
        await check(`${name}, second tab`);
      }
    }
    await page.keyboard.press('Control+f');
    await page.keyboard.type('o');
    await check('search');
  });
}

test('the highlight lies under the shown tab, and a strip that is too wide fades where it goes on', async () => {
  const { page, open } = trial;
  await page.setViewportSize({ width: 720, height: 540 });
  await open('scene=home&lang=en');
  await page.getByTestId('sidebar-settings').click();
  const strip = page.locator('.settings-tab-strip');
  // Adds the differences in position and in width, so only an exact fit gives 0. With a highlight
  // at 10 and 60 wide under a tab at 14 and 58 wide, it gives 4 + 2 = 6. The absolute values keep
  // the two from cancelling out.
  const distance = () =>
    strip.evaluate((list) => {
      const { left, width } = getComputedStyle(list, '::before');
      const tab = list.querySelector<HTMLElement>('[aria-selected=true]')!;
      return Math.abs(Number.parseFloat(left) - tab.offsetLeft) + Math.abs(Number.parseFloat(width) - tab.offsetWidth);
    });
  const fades = () =>
    strip.evaluate(({ parentElement }) =>
      ['left', 'right'].map((side) => parentElement!.style.getPropertyValue(`--fade-${side}`)),
    );
  const soon = (read: () => unknown) => expect.poll(read, { timeout: 15_000 });

  // Switching the language changes the words on the tabs and with them their widths, so the
  // highlight has to move and resize. Waiting for `Umum` makes sure the new texts are there.
  await sheet().getByText('Indonesia', { exact: true }).click();
  await strip.getByRole('tab', { name: 'Umum' }).waitFor();
  await soon(distance).toBe(0);
  // Makes the strip too narrow for its tabs. At its start only the right side fades; after the
  // arrow key it has scrolled to its end and only the left side does.
  await strip.evaluate(({ parentElement }) => parentElement!.style.setProperty('width', '120px'));
  await soon(fades).toEqual(['0px', '24px']);
  await strip.getByRole('tab').first().press('ArrowRight');
  await soon(fades).toEqual(['24px', '0px']);
  await soon(distance).toBe(0);
});

test('a press while one theme fades into the other leaves the settings open', async () => {
  const { page, open } = trial;
  await open('scene=home&lang=en&theme=dark');
  await page.getByTestId('sidebar-settings').click();
  await sheet().getByRole('tab', { name: 'Appearance' }).click();
  // Stretches the transition to two seconds, so that the press surely falls into it.
  await page.addStyleTag({ content: '::view-transition-group(root) { animation-duration: 2s !important }' });
  const isFading = () => page.evaluate(() => document.documentElement.matches(':active-view-transition'));
  await sheet().getByText('Light', { exact: true }).click();
  // Waits until the fade has begun, otherwise the click could come too early and prove nothing.
  await expect.poll(isFading).toBe(true);
  // Clicks at plain coordinates, since a click on a locator would first wait for its element to be
  // ready.
  await page.mouse.click(700, 300);
  await expect.poll(isFading, { timeout: 15_000 }).toBe(false);
  assert.equal(await sheet().getAttribute('data-state'), 'open');
});

test('the search leads to a setting, and Escape goes back step by step', async () => {
  const { page, open } = trial;
  await page.setViewportSize({ width: 1100, height: 540 });
  await open('scene=home&lang=en');
  await page.getByTestId('sidebar-settings').click();
  await sheet().waitFor();
  // Nothing is clicked first: the search box has the focus as soon as the sheet is open.
  await page.keyboard.type('clicking wakes');
  await page.keyboard.press('Enter');
  const setting = page.locator('[data-setting-anchor="services.clickWakes"]');
  // The one running animation is the flash that marks a setting after a search has led to it.
  await expect.poll(() => setting.evaluate((element) => element.getAnimations().length)).toBe(1);
  await setting.getByRole('switch').click();
  await expect.poll(() => setting.getByRole('switch').getAttribute('aria-checked')).toBe('true');

  await page.keyboard.press('Control+f');
  await page.keyboard.type('x');
  // The first Escape empties the box and leaves the sheet open; the second closes it and gives the
  // focus back to the button that opened it.
  await page.keyboard.press('Escape');
  assert.equal(await sheet().getByRole('combobox').inputValue(), '');
  await page.keyboard.press('Escape');
  await sheet().waitFor({ state: 'detached' });
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.getAttribute('data-testid')))
    .toBe('sidebar-settings');
});

test('each quick press of an arrow key counts, also while the page is busy', async () => {
  const { page, open } = trial;
  await open('scene=home&lang=en');
  await page.getByTestId('sidebar-settings').click();
  const list = sheet().getByRole('tablist').first();
  await list.getByRole('tab', { name: 'General' }).click();
  // The loop blocks the page for a second, but starts from a timer, so `evaluate` returns before
  // it begins.
  await page.evaluate(() => {
    setTimeout(() => {
      for (const end = performance.now() + 1_000; performance.now() < end; );
    }, 50);
  });
  // The block lasts from about 50 to 1050 ms, so after 200 ms the keys arrive in the middle of it.
  await page.waitForTimeout(200);
  // The presses are sent together without waiting for one another. All three must count to get
  // from General to the third section after it.
  await Promise.all([1, 2, 3].map(() => page.keyboard.press('ArrowDown')));
  await list.getByRole('tab', { name: 'Calls & devices', selected: true }).waitFor();
});

test('a clicked section shows no ring at the next key, and the arrow keys go on from it', async () => {
  const { page, open } = trial;
  await open('scene=home&lang=en');
  await page.getByTestId('sidebar-settings').click();
  const list = sheet().getByRole('tablist').first();
  const ring = () =>
    list.locator(':focus-visible').evaluate((tab) => `${tab.textContent} ${getComputedStyle(tab).outlineStyle}`);
  await list.getByRole('tab', { name: 'General' }).click();
  // Insert moves nothing, but makes the browser treat the focus as coming from the keyboard, so
  // `:focus-visible` matches the clicked tab. Its outline must still be `none`, and only the arrow
  // key brings a solid one.
  await page.keyboard.press('Insert');
  assert.equal(await ring(), 'General none');
  await page.keyboard.press('ArrowDown');
  assert.equal(await ring(), 'Appearance solid');
});
