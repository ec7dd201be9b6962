// What the application tells the hub unasked: its services, incoming messages, and live chat lists.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LinkedApplication, startLinkedApplication } from '../desk/assisted-application';
import { PRACTICE_SERVICES } from '../practice-pages/practice-by-hand';
import { CHATS } from '../practice-pages/practice-pages';

const [WHATSAPP] = PRACTICE_SERVICES;

/**
 * One application serves the tests below, so each starts from what the one before it left behind.
 * The first test therefore switches the assistant and web control on again before it ends.
 */
let linked: LinkedApplication;
beforeAll(async () => {
  linked = await startLinkedApplication({ settings: { ai: { forwardIncoming: true } } });
});
// The question mark covers a start that failed, when there is nothing to stop.
afterAll(() => linked?.stop());

test('the hub knows the services, and none while only a paused assistant could use them', async () => {
  const { invoke, inventory, pages } = linked;
  // Asked anew at each poll; the question mark covers the time before the hub has an inventory at
  // all.
  const first = () => inventory()?.services[0];
  await expect.poll(first).toMatchObject({ account: WHATSAPP.id, logged_in: true, unread: 6, ai: { read: true } });
  // One message to one more chat raises the count from 6 to 7, and the unit says that this counts
  // chats, not messages.
  await pages.whatsapp.deliver('farDown', 'Are you open today?');
  await expect.poll(first).toMatchObject({ unread: 7, unread_unit: 'chats' });

  // The pause alone takes nothing away: both services stay listed until web control is off too.
  // The two empty objects match whatever the services hold, so they check only that there are two.
  await invoke('settings:update', { ai: { enabled: false } });
  await expect.poll(inventory).toMatchObject({ ai_paused: true, services: [{}, {}] });
  await invoke('account:setWebControl', false);
  await expect.poll(inventory).toMatchObject({ web_control: false, services: [] });
  await invoke('settings:update', { ai: { enabled: true } });
  await invoke('account:setWebControl', true);
  await expect.poll(inventory).toMatchObject({ ai_paused: false, web_control: true, services: [{}, {}] });
});

test("a page's notification arrives as an event, also when the hub was away", async () => {
  const { app } = linked;
  const page = await app.pageOf(WHATSAPP.id);
  // The body is pasted between single quotes, so it must not contain one itself.
  const notify = (body: string) => page.evaluate(`void new Notification('Ratna', { body: '${body}' })`);
  const { accountId } = (await app.server.link()).device;
  // Goes through the server at each call, so that it also reads the right list after the restart
  // below.
  const events = () => app.server.server.hub.events.list(accountId);
  await notify('first');
  await expect.poll(events).toMatchObject([{ account: WHATSAPP.id, chat: 'Ratna', preview: 'first' }]);
  await app.server.restart(() => notify('second'));
  await expect.poll(events).toMatchObject([{ preview: 'first' }, { preview: 'second' }]);
});

test.each(PRACTICE_SERVICES)('the chat list of $name is live until its permission goes', async ({ id, type }) => {
  const { app, pages, invoke, watch, copyOf } = linked;
  const site = pages[type];
  const showsOnTop = async (text: string) => {
    await site.deliver('saved', text);
    await expect.poll(() => copyOf(id)?.chats[0]).toMatchObject({ chat: CHATS.saved.title, preview: text });
  };
  const unwatch = watch(id);
  await expect.poll(() => copyOf(id)?.chats).toContainEqual(expect.objectContaining({ chat: CHATS.unread3.title }));
  await showsOnTop('A private word');
  // The watch from above is never renewed: it has to survive another list element and then a whole
  // new page.
  await site.replaceList();
  await showsOnTop('After another list');
  await site.reload();
  await showsOnTop('After a reload');

  await invoke('services:update', id, { web: { read: false } });
  // The loss of the permission must have arrived before the next message, or that message could
  // still be told rightfully.
  await expect.poll(() => copyOf(id)).toMatchObject({ reason: 'permission', chats: [] });
  // Both go to the same chat, so the second replaces the first as its preview. Once reading is
  // allowed again, only the second may be told.
  await site.deliver('saved', 'Never told');
  await site.deliver('saved', 'Allowed again');
  await invoke('services:update', id, { web: { read: true } });
  await expect.poll(() => copyOf(id)?.chats[0]?.preview).toBe('Allowed again');
  unwatch();

  // Looks through what the hub received in the whole run, which is why it stands after the last
  // preview has arrived.
  expect(JSON.stringify(app.server.frames('inbox'))).not.toContain('Never told');
  expect(app.log()).not.toMatch(new RegExp(`A private word|${CHATS.saved.title}`));
  expect([await site.shown(), site.missteps(), app.server.faults]).toMatchObject([{ chat: null }, [], []]);
});
