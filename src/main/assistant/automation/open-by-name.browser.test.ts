// A message by name, on both practice pages: it goes to the only chat of that name, or nowhere.
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { startTestAutomation, type TestAutomation } from '../../../testing/fixtures/test-automation';
import { CHATS, type PracticePage, type Setup } from '../../../testing/practice-pages/practice-pages';
import { telegramAdapter } from './telegram/adapter';
import { whatsappAdapter } from './whatsapp/adapter';

let rig: TestAutomation;
beforeAll(async () => {
  rig = await startTestAutomation();
});
// The rig is unset when its start failed; the question mark keeps a second error from joining the
// first.
afterAll(() => rig?.stop());

// WhatsApp draws only the results in sight; Telegram ends its list, and does not say that there are more.
describe.each([
  { type: 'whatsapp', adapter: whatsappAdapter, resultsToLookThrough: 40 },
  { type: 'telegram', adapter: telegramAdapter, resultsToLookThrough: 15 },
] as const)('on $type', ({ type, adapter, resultsToLookThrough }) => {
  let page: PracticePage;
  const send = async (to: string) => (await rig.send(adapter, to, 'Hello')).outcome;
  // Reads through the adapter directly, so a refusal arrives as a rejection and not as an outcome,
  // as it does with send.
  const read = (to: string) =>
    rig.underHold(type, (driver, context) =>
      adapter.readConversation(driver, { target: adapter.parseReadTarget(to), limit: 5 }, context),
    );
  // These names only begin with the wanted one, so a search finds them although none is an exact
  // match. They are added one after another, which keeps their order fixed.
  async function addOthersCalledBudi(count: number) {
    for (let number = 1; number <= count; number++) await page.addChat(`budi-${number}`, { title: `Budi ${number}` });
  }

  beforeEach(async () => {
    page = rig.pages[type];
    // Both pages live as long as the rig, so each test has to clear what the last one left.
    await page.reset({ delayMs: 60 });
  });

  test('the only chat of a name is found below many whose names begin with it', async () => {
    await page.addChat('budi', { title: 'Budi' });
    await addOthersCalledBudi(resultsToLookThrough);
    // The lower-case name also shows that case does not matter in the match.
    expect(await send('budi')).toBe('sent');
    // Comparing the whole list also proves that no other chat got anything.
    expect(page.sent()).toEqual([{ chat: 'budi', text: 'Hello' }]);
  });

  test('the chat in the list gets it, not somebody new of that name whose chat is open', async () => {
    await page.switchChat('namesake');
    // Opening is slow here, so the namesake's chat can still be on screen, under the right name,
    // after the other was chosen.
    await page.set({ stepMs: { open: 600 } });
    expect(await send(CHATS.farDown.title)).toBe('sent');
    expect(page.sent()).toEqual([{ chat: 'farDown', text: 'Hello' }]);
  });

  test('of two that lie far apart, neither gets it', async () => {
    await page.addChat('lower', { title: 'Budi' });
    // Forty chats between the two keep them from being seen together, so finding one match must
    // not end the search.
    await addOthersCalledBudi(40);
    await page.addChat('upper', { title: 'Budi' });
    expect(await send('Budi')).toMatch(/^ambiguous_chat/);
    await page.closeChat();
    if (type === 'whatsapp') await expect(read('Budi')).rejects.toMatchObject({ code: 'ambiguous_chat' });
    expect(page.sent()).toEqual([]);
  });

  test.each<[string, Partial<Setup>]>([
    ['a slow search', { stepMs: { search: 4_000 } }],
    ['a search that does not end', { stepMs: { search: 60_000 } }],
    ['no search box', { searchBox: 'none' }],
  ])('nor does the one in sight, with %s', async (_, setup) => {
    // Now two chats bear the name, one of them in sight. As the search gives no timely answer, or
    // cannot be made, the visible one must not pass for the only one.
    await page.changeChat('saved', { title: CHATS.farDown.title });
    await page.set(setup);
    // Not awaited yet, so that the delivery below changes the list while the send is under way.
    const sending = send(CHATS.farDown.title);
    await page.deliver('long', 'The list changes while the search goes on');
    expect(await sending).toMatch(/^ambiguous_chat/);
    expect(page.sent()).toEqual([]);
  });
});
