// The Telegram adapter on the practice page: hidden and without the focus, as every command finds it.
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { startTestAutomation, type TestAutomation } from '../../../../testing/fixtures/test-automation';
import { WILLING_CHECKS } from '../../../../testing/fixtures/willing-guard';
import { CHATS, type PracticePage, type Setup, UNKNOWN } from '../../../../testing/practice-pages/practice-pages';
import { telegramAdapter as adapter } from './adapter';
import { TELEGRAM_AGENT } from './agent';

let rig: TestAutomation;
let page: PracticePage;

beforeAll(async () => {
  rig = await startTestAutomation();
  page = rig.pages.telegram;
  await unread();
});
afterAll(() => rig?.stop());

const send = async (to: string, text: string) => (await rig.send(adapter, to, text)).outcome;
const unread = (limit = 100, mayScroll = () => true) =>
  rig.underHold('telegram', (driver, context) => adapter.listUnreadChats(driver, { limit, mayScroll }, context));
const request = (chat: string, limit = 20) => ({ target: adapter.parseReadTarget(chat), limit });
const read = (chat: string, limit?: number) =>
  rig.underHold('telegram', (driver, context) => adapter.readConversation(driver, request(chat, limit), context));
const DRAFT = CHATS.drafted.draft;
const draft = () => page.chat('drafted').draft;

describe.each(['today', 'older'] as const)('in the %s layout', (layout) => {
  beforeEach(() => page.reset({ layout, delayMs: 60 }));
  afterEach(async () => {
    expect(page.missteps()).toEqual([]);
    expect((await page.shown()).search).toBeNull();
    expect(rig.logged.join()).not.toMatch(/Sari|sari_w|Hendra|hendra_w|628|writing|Hello/);
  });

  test('sends by user name, number and name without a reload', async () => {
    const sends = [
      ['@sari_w', 'saved'],
      ['@SARI_W', 'saved'],
      [`+${CHATS.unsaved.phone}`, 'unsaved'],
      ['tim toko  melati', 'team'],
      ['t.me/nadia_p', 'empty'],
    ] as const;
    for (const [to] of sends) expect(await send(to, 'Hello'), to).toBe('sent');
    expect(page.sent()).toEqual(sends.map(([, chat]) => ({ chat, text: 'Hello' })));
    expect(page.loads()).toEqual([]);
  });

  test("a name means the person's own chat, also while a stranger of that name is open", async () => {
    await read('@wayan_other');
    expect(await send('Wayan Sudarma', 'Hello')).toBe('sent');
    expect(page.sent()).toEqual([{ chat: 'farDown', text: 'Hello' }]);
    await page.addChat('second', { title: 'Contact far down' });
    await page.changeChat('chat-370', { title: 'Contact far down' });
    expect(await send('Contact far down', 'Hello')).toMatch(/^ambiguous_chat/);
  });

  test('lines, emoji and the longest text arrive exactly and once, and the draft is back', async () => {
    const texts = [
      'Hello\n\n\n  two  blank 👩‍👩‍👧 lines 🇮🇩\n- a\n> b',
      `${'Hello 👍🏽 '.repeat(400).slice(0, 4_095)}.`,
    ];
    for (const text of texts) {
      expect(await send('@hendra_w', text)).toBe('sent');
      await expect.poll(draft).toBe(DRAFT);
    }
    expect(page.sent()).toEqual(texts.map((text) => ({ chat: 'drafted', text })));
  });

  test('marks of formatting are taken all or none, and leave the next message plain', async () => {
    const outcome = layout === 'today' ? 'sent, changed' : 'sent';
    expect(await send('@sari_w', 'Hello *one* and _two_')).toBe(outcome);
    expect(await send('@sari_w', 'Hello')).toBe('sent');
    const first =
      layout === 'today' ? { text: 'Hello one and two', isFormatted: true } : { text: 'Hello *one* and _two_' };
    expect(page.sent()).toEqual([
      { chat: 'saved', ...first },
      { chat: 'saved', text: 'Hello' },
    ]);
  });

  test('refuses what it cannot reach', async () => {
    const refusals = [
      ['Budi Santoso', /^ambiguous_chat/],
      [`@${UNKNOWN.username}`, /^chat_not_found: username/],
      [UNKNOWN.phone, /^chat_not_found: username/],
      [CHATS.stranger.title, /^chat_not_found: chat dengan/],
      ['@kabar_kota', /^unsupported: tidak bisa mengirim/],
      ['Promo Kilat', /^unsupported: tidak bisa mengirim/],
    ] as const;
    for (const [to, outcome] of refusals) expect(await send(to, 'Hello'), to).toMatch(outcome);
    await page.signOut();
    expect(await send('@sari_w', 'Hello')).toMatch(/^not_logged_in/);
    expect(page.sent()).toEqual([]);
  });

  const faults: Array<[Partial<Setup>, RegExp, string[]]> = [
    [{ takesOnlyPaste: true }, /^sent/, ['Hello\nthere']],
    [{ sendsBy: 'enter' }, /^sent/, ['Hello\nthere']],
    [{ sendsBy: 'nothing' }, /^failed: pesan tidak terkirim/, []],
    [{ bubble: 'fails' }, /^failed: layanan menandai/, ['Hello\nthere']],
    [{ bubble: 'clock' }, /^pending/, ['Hello\nthere']],
    [{ shiftEnterSends: true }, /^failed: tidak bisa membuat baris/, ['Hello']],
    [{ switchAfter: { characters: 5, to: 'saved' } }, /^failed: chat berubah/, []],
  ];
  test.each(faults)('with %j nothing goes twice or elsewhere, and the draft is back', async (fault, outcome, texts) => {
    await page.set({ ...fault, switchAfter: null });
    await page.changeChat('drafted', { draft: 'Mine' });
    await page.set(fault);
    expect(await send('@hendra_w', 'Hello\nthere')).toMatch(outcome);
    expect(page.sent()).toEqual(texts.map((text) => ({ chat: 'drafted', text })));
    await expect.poll(draft, { timeout: 5_000 }).toBe('Mine');
    expect(page.chat('saved').draft).toBe('');
  });

  test.each(['edit', 'reply', 'forward'] as const)(
    'writes nothing where the person has begun to %s a message, and leaves that as it is',
    async (what) => {
      await page.begin(what, 'saved');
      const before = await page.shown();
      for (const to of ['@sari_w', 'Sari Wulandari']) expect(await send(to, 'Hello'), to).toMatch(/^chat_in_use/);
      expect([await page.shown(), page.sent()]).toEqual([before, []]);
      if (layout === 'older') return; // there the page itself forgets it, whoever opens another chat

      for (const to of ['@hendra_w', 'Tim Toko Melati']) {
        expect(await send(to, 'See https://example.com'), to).toBe('sent');
        const saved = { key: CHATS.saved.peerId };
        await rig.underHold('telegram', (driver, context) => adapter.restoreChat(driver, saved, context));
        expect(await page.shown()).toEqual(before);
      }
    },
  );

  test('reads the newest messages, scrolling back as far as is needed', async () => {
    const numbered = (from: number, to: number) =>
      Array.from({ length: to - from + 1 }, (_, i) => `Message ${from + i}`);
    expect((await read('@agus_p', 50)).messages.map(({ text }) => text)).toEqual(numbered(71, 120));
    expect((await read('Maya Anggraini', 5)).messages.map(({ text }) => text)).toEqual(numbered(76, 80));
    expect(await read('@nadia_p')).toEqual({ chat: 'Nadia Putri', messages: [] });

    const { messages } = await read('Tim Toko Melati', 7);
    expect(messages.map(({ direction, author, text }) => [direction, author, text])).toEqual([
      ['in', 'Ratna', 'Who opens the shop tomorrow?'],
      ['in', 'Ratna', 'I have the dentist at nine'],
      ['out', null, 'I will'],
      ['in', 'Ratna', 'Wonderful 🙏🎉'],
      ['in', layout === 'today' ? 'Tim Toko Melati' : 'Putu', 'The road is closed until noon'],
      ['in', 'Ratna', 'Sale on Saturday, not Sunday\nBring the banner'],
      ['in', 'Putu', 'Thank you'],
    ]);
    expect(messages[0]?.time).toMatch(/^\d\d\/\d\d\/\d{4}, \d\d:\d\d$/);
    const [last, shown] = [page.chat('team').messages.at(-1)!, messages.at(-1)!];
    expect(last.at - Date.parse(shown.at!)).toBeLessThan(1_000);
  });

  test('the person finds the old message again that they were reading', async () => {
    await read('@agus_p', 50);
    await rig.underHold('telegram', async (driver, context) => {
      const ask = (request: object) => driver.evaluate(TELEGRAM_AGENT.fn, { sel: TELEGRAM_AGENT.sel, ...request });
      await ask({ op: 'scrollUp' });
      const { place } = (await adapter.currentChat(driver, context))!;
      await ask({ op: 'goTo', place: { ...place, topPx: -5 } }); // older ones may yet load, but come out of sight
      const before = (await adapter.currentChat(driver, context))!;
      const { messages } = await adapter.readConversation(driver, request('Agus Pratama', 2), context);
      expect(messages.at(-1)?.text).toBe('Message 120');
      await adapter.restoreChat(driver, before, context);
      expect((await adapter.currentChat(driver, context))?.place?.id).toBe(before.place!.id);
    });
  });

  test('lists the unread chats, and the whole list without touching it', async () => {
    const { chats } = await unread();
    const counts = Object.fromEntries(chats.map(({ chat, unread }) => [chat, unread]));
    expect(counts).toMatchObject({
      'Dewi Lestari': 3,
      'Panitia Bazar': 1,
      'Rina Kartika': 1,
      'Info Lalu Lintas': layout === 'today' ? 1_200 : 1_234,
    });
    expect(chats.every(({ at }) => at !== undefined)).toBe(true);

    const list = await rig.underHold('telegram', adapter.readChatList);
    expect(list?.folderUnread).toBe(page.unreadChats());
    expect(list?.rows.slice(0, 6)).toMatchObject([
      { chat: 'Sari Wulandari', unread: 0, mine: false, muted: false, key: CHATS.saved.peerId },
      { chat: 'Tim Toko Melati' },
      { chat: 'Dewi Lestari', unread: 3, preview: 'Thank you!' },
      { mine: true },
      {},
      { chat: 'Alumni 2014', muted: true },
    ]);
  });

  test("reads an open chat only when it is surely the target, and gives the user's chat back", async () => {
    await page.switchChat('twinB');
    await rig.underHold('telegram', async (driver, context) => {
      const users = (await adapter.currentChat(driver, context))!;
      expect(await adapter.readIfOpen(driver, request('Budi Santoso'), context)).toBeNull();
      expect(await adapter.readIfOpen(driver, request('@budi_one'), context)).toBeNull();
      const answer = await adapter.readConversation(driver, request('@budi_one'), context);
      expect(await adapter.readIfOpen(driver, request('@budi_one'), context)).toEqual(answer);
      await adapter.restoreChat(driver, users, context);
      expect((await page.shown()).chat).toBe('twinB');
      await adapter.closeChat(driver, context);
      expect(await adapter.currentChat(driver, context)).toBeNull();
    });
  });
});

describe('beside the person', () => {
  beforeEach(() => page.reset({ delayMs: 60 }));

  test('who loses no key in another service, and gets no foreign text', async () => {
    const typed = 'the quick brown fox jumps over the lazy dog';
    const notes = rig.views.pageOf('notes');
    notes.focus();
    await notes.mainFrame?.run(`document.querySelector('textarea').focus()`);
    const typing = promisify(execFile)('xdotool', ['type', '--delay', '100', typed], { env: rig.environment });
    expect(await send('@sari_w', 'Hello\nthere')).toBe('sent');
    expect(await send('Wayan Sudarma', 'Hello')).toBe('sent');
    await typing;
    await expect.poll(() => notes.mainFrame?.run(`document.querySelector('textarea').value`)).toBe(typed);
    expect(page.sent().map(({ text }) => text)).toEqual(['Hello\nthere', 'Hello']);
  });

  test('who gets the draft back also from a page that sends only after the command has ended', async () => {
    await read('@hendra_w');
    const lent = await rig.underHold('telegram', async (driver, context) => ({ driver, context }));
    await expect.poll(() => lent.driver.evaluate('() => document.hidden')).toBe(true); // so it draws no frame
    const progress = { fired: false, risky: false, chat: null, newContact: false };
    const target = adapter.parseSendTarget('@hendra_w');
    const message = { target, text: 'Hello', guard: WILLING_CHECKS, progress };
    expect(await adapter.sendMessage(lent.driver, message, lent.context)).toMatchObject({ status: 'pending' });
    await expect.poll(draft).toBe('Hello');
    await rig.underHold('telegram', async () => {
      await expect.poll(draft).toBe(DRAFT);
    });
    expect(page.sent()).toEqual([{ chat: 'drafted', text: 'Hello' }]);
  });

  test.each(['minimize', 'hide'] as const)('who has put the window away by %s', async (putAway) => {
    const { window } = rig.views;
    window[putAway]();
    await expect.poll(() => window.isMinimized || !window.isVisible).toBe(true);
    expect(await send('@sari_w', 'Hello\nthere')).toBe('sent');
    expect(page.sent()).toEqual([{ chat: 'saved', text: 'Hello\nthere' }]);
    window.restore();
    window.show();
  });
});
