// Tries the frame of the window as a person does: with the mouse, with the keyboard, and in every size and look.
import assert from 'node:assert/strict';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { UiBridge } from '../../shared/bridge/ui-bridge';
import type { ShownPage } from '../../testing/desk/plain-browser';
import { checkScreen, showWindowPage } from '../../testing/desk/try-page';
import type { createStandInCore } from '../../testing/played-core/stand-in-core';

declare const standIn: ReturnType<typeof createStandInCore>;
declare const hv: UiBridge;

let shown: ShownPage;
let page: Page;

beforeAll(async () => {
  shown = await showWindowPage();
});
afterAll(() => shown?.stop());
beforeEach(async () => {
  page = await shown.newPage({ viewport: { width: 1_000, height: 900 }, locale: 'id-ID' });
});
afterEach(() => page.close());

async function open(query = '') {
  await page.goto(`${shown.address}?${query}`);
  await page.getByTestId('sidebar').waitFor();
}

const tile = (id: string) => page.locator(`[data-service-id="${id}"]`);
const order = () =>
  page
    .locator('[data-service-id]')
    .evaluateAll((tiles) => tiles.map((each) => (each as HTMLElement).dataset['serviceId']!.split('-')[0]));
const openService = () => page.locator('[data-service-id][aria-selected="true"]').getAttribute('data-service-id');
const focused = () => page.evaluate(() => (document.activeElement as HTMLElement).dataset['serviceId']);

async function drag(from: string, target: { x: number; y: number }) {
  await tile(from).hover({ position: { x: 20, y: 20 } }); // waits until it stands still
  await page.mouse.down();
  // As a person does, it lets go only once the page has caught up with the pointer.
  for (const shortOf of [2, 1, 0]) {
    await page.mouse.move(target.x, target.y + shortOf, { steps: shortOf === 2 ? 12 : 1 });
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestIdleCallback(done))));
  }
  await page.mouse.up();
}

test('the arrow keys go through the services, and with Alt they move one', async () => {
  await open();
  assert.equal(await page.locator('[data-service-id][tabindex="0"]').count(), 1);
  await tile('whatsapp-000001').focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  assert.equal(await focused(), 'telegram-000003');
  assert.equal(await openService(), 'whatsapp-000001');

  await page.keyboard.press('Alt+ArrowDown');
  assert.deepEqual((await order()).slice(0, 4), ['whatsapp', 'whatsapp', 'instagram', 'telegram']);
  await expect.poll(focused).toBe('telegram-000003');
  await page.getByText('Telegram dipindahkan ke posisi 4').waitFor({ state: 'attached' });
  await page.keyboard.press('Enter');
  await expect.poll(openService).toBe('telegram-000003');
});

test('a dragged service takes the place of another one, or goes into a workspace, and is not opened', async () => {
  await open();
  const target = (await tile('instagram-000004').boundingBox())!;
  await drag('telegram-000003', { x: target.x + 20, y: target.y + 26 });
  await expect.poll(async () => (await order()).slice(2, 4)).toEqual(['instagram', 'telegram']);

  const workspace = (await page.getByTestId('workspace-tab').first().boundingBox())!;
  await drag('gmail-000005', { x: workspace.x + 18, y: workspace.y + 18 });
  await page.getByText('Gmail dipindahkan ke Toko').first().waitFor();
  assert.equal((await order())[4], 'gmail');
  assert.equal(await openService(), 'whatsapp-000001');
});

test('a drag that is given up with the Escape key opens nothing, however late the button is let go', async () => {
  await open();
  const { x, y } = (await tile('telegram-000003').boundingBox())!;
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  await page.mouse.move(x + 20, y + 60, { steps: 12 });
  await page.keyboard.press('Escape');
  await page.waitForTimeout(400);
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.up();
  await page.waitForTimeout(100);
  assert.equal(await openService(), 'whatsapp-000001');
});

test('a hint leads to the hidden service that needs attention', async () => {
  await page.setViewportSize({ width: 1_000, height: 560 });
  await open();
  await page.getByTestId('scroll-hint-below').click();
  await expect
    .poll(() =>
      tile('notion-000007').evaluate((each) => {
        const { x, y, width, height } = each.getBoundingClientRect();
        return each.contains(document.elementFromPoint(x + width / 2, y + height / 2));
      }),
    )
    .toBe(true);
});

test('the tile of a service that is opened from another workspace comes into view', async () => {
  await open('scene=many&lang=en');
  await page.evaluate(() => hv.invoke('services:update', 'whatsapp-000001', { workspaceId: 'ws-000001' }));
  await page.getByTestId('workspace-tab').first().click();
  await expect.poll(order).toEqual(['whatsapp']);
  await page.getByTestId('search-button').click();
  await page.getByRole('combobox').fill('Layanan 90');
  await page.getByRole('option', { name: 'Layanan 90' }).click();
  await expect.poll(openService).toMatch(/-00005a$/);
  await expect
    .poll(() => page.locator('[data-service-id$="-00005a"]').evaluate((each) => each.getBoundingClientRect().bottom))
    .toBeLessThan(900);
});

test('a low window keeps every place within reach', async () => {
  await page.setViewportSize({ width: 720, height: 540 });
  await open();
  await page.getByTestId('workspace-switcher').click();
  await page.getByRole('menuitemcheckbox', { name: /Toko/ }).click();
  await expect.poll(order).toEqual(['whatsapp', 'instagram']);
  await page.getByTestId('sidebar-settings').scrollIntoViewIfNeeded();
  assert.ok(await page.getByTestId('sidebar-settings').isVisible());
  const { right, width } = await page.getByTestId('title-bar').evaluate((bar) => ({
    right: Math.max(...[...bar.querySelectorAll('button')].map((button) => button.getBoundingClientRect().right)),
    width: window.innerWidth,
  }));
  assert.ok(right <= width - 140, 'the window has its own buttons there');
});

test('while a dialog is open, the title bar rests and shows the toasts', async () => {
  await open();
  await page.getByTestId('add-service-button').click();
  await page.getByRole('dialog').waitFor();
  assert.equal(await page.getByTestId('title-bar').locator('button:not([inert], [inert] *)').count(), 0);
  await page.evaluate(() => standIn.push('toast', { kind: 'info', message: 'Halo dari inti' }));
  await page.getByTestId('title-bar').getByText('Halo dari inti').waitFor();
  await page.keyboard.press('Escape');
  await page.getByTestId('search-button').waitFor();
  await expect.poll(() => page.locator('[inert]').count()).toBe(0);
});

test('the list of downloads hides no toast, which may say that a file of it is gone', async () => {
  await open();
  await page.getByTestId('downloads-button').click();
  await page.getByTestId('downloads-panel').waitFor();
  await page.evaluate(() => standIn.push('toast', { kind: 'error', message: 'Berkas hilang' }));
  await page.getByTestId('title-bar').getByText('Berkas hilang').waitFor();
});

test('everybody can read and operate the frame', async () => {
  for (const query of ['theme=dark', 'theme=light&lang=en', 'scene=empty', 'scene=locked']) {
    await page.goto(`${shown.address}?${query}`);
    await page.getByTestId('title-bar').waitFor();
    await page.waitForFunction(() => document.querySelector('[data-testid="sidebar"], [data-screen]'));
    await page.evaluate(async () => {
      standIn.changeState('telegram-000003', { aiBusy: { type: 'message.send', since: new Date().toISOString() } });
      await hv.invoke('settings:update', { appearance: { sidebarLabels: true }, doNotDisturb: { enabled: true } });
    });
    await checkScreen(page, query, ['[data-testid=sidebar]', '[data-testid=title-bar]']);
  }
});
