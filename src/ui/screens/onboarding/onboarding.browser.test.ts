// Goes through the first-run wizard from the keyboard, in the smallest window.
import { afterAll, beforeAll, test } from 'vitest';
import { type PageTrial, tryPage } from '../../../testing/desk/try-page';

let trial: PageTrial;
beforeAll(async () => {
  trial = await tryPage({ width: 720, height: 540 });
  await trial.page.addInitScript(() => localStorage.clear()); // the wizard begins with its first step only once
});
afterAll(() => trial?.stop());

for (const look of ['theme=dark&lang=id', 'theme=light&lang=en']) {
  test(`everybody can set up their first services: ${look}`, async () => {
    const { page, open, check } = trial;
    await open(`scene=empty&${look}`);
    const next = page.getByRole('button', { name: /^(Lanjut|Continue)$/ });
    await next.waitFor();
    await check('language');
    await next.press('Enter');
    await check('look');
    await next.press('Enter');
    await page.keyboard.type('teleg'); // the search has the focus
    await page.getByRole('checkbox', { name: 'Telegram' }).press('Space');
    await check('services');
    await page.getByRole('button', { name: /^(Tambahkan|Add) 1 / }).press('Enter');
    const start = page.getByRole('button', { name: /^(Mulai pakai|Start using it)$/ });
    await start.waitFor();
    await check('done');
    await start.press('Enter');
    await page.locator('[data-service-id][aria-selected=true]').waitFor();
  });
}
