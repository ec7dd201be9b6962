// A person chats in both practice pages, and the sidebar tells what is unread and who is signed in.
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';
import { CHATS, startPracticePages } from '../practice-pages/practice-pages';

test('chats in WhatsApp and Telegram, with the unread count and the sign-in in the sidebar', async () => {
  const pages = await startPracticePages();
  onTestFinished(pages.stop);
  const app = await startApplication({ services: PRACTICE_SERVICES, environment: pages.environment });
  onTestFinished(app.stop);
  const tileOf = (id: string) => app.ui.locator(`[data-service-id="${id}"]`);
  const saysUnread = (id: string, count: number) =>
    expect.poll(() => tileOf(id).getAttribute('aria-label')).toMatch(new RegExp(`\\b${count} unread`));
  const isSignedOut = (id: string) =>
    expect.poll(async () => (await tileOf(id).getAttribute('data-status')) === 'signed-out');

  for (const { id, type } of PRACTICE_SERVICES) {
    const site = pages[type];
    await tileOf(id).click();
    const page = await app.pageOf(id);
    await saysUnread(id, 6);
    await page.getByText(CHATS.unread3.title).click();
    await expect.poll(site.shown).toMatchObject({ chat: 'unread3' });
    await saysUnread(id, 5);

    await app.xdotool('type', 'Glad it fits');
    await expect.poll(site.shown).toMatchObject({ editorText: 'Glad it fits' });
    await app.xdotool('key', 'Return');
    await expect.poll(site.sent).toEqual([{ chat: 'unread3', text: 'Glad it fits' }]);
    await site.deliver('unread3', 'I will order again');
    await page.getByText('I will order again').last().waitFor();
  }

  // Neither is on the screen now.
  await app.ui.getByTestId('home-button').click();
  for (const { id, type } of PRACTICE_SERVICES) {
    const site = pages[type];
    await site.deliver('farDown', 'Are you open today?');
    await saysUnread(id, 6);
    await site.signOut();
    await isSignedOut(id).toBe(true);
    await site.signIn();
    await isSignedOut(id).toBe(false);
    await site.set({ layout: 'older' });
    await site.signOut();
    await isSignedOut(id).toBe(true);
  }
});
