// The owner, an assistant, a colleague at the dashboard and a viewer elsewhere write into one WhatsApp at random, each to
// people of their own. Every text arrives whole at its own person, or not at all. HV_SOAK_MINUTES=2 makes it short.
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LinkedApplication, startLinkedApplication, WHATSAPP } from '../desk/assisted-application';
import { launchViewerBrowser, openViewer } from '../desk/live-viewer';
import { startMouse } from '../desk/mouse';
import { inOwnNetwork } from '../desk/own-network';
import { invoke } from '../desk/two-applications';
import { createChance } from '../practice-pages/model/setup';
import { CHATS } from '../practice-pages/practice-pages';

/**
 * Starts a linked application and a browser for a remote viewer, then lets four hands work at the
 * same time until a common end. Each hand repeats one round: a message comes in from one of its
 * people, it notes the text it is about to write, and it tries to send it in its own way. What the
 * practice page counts as sent is compared with these notes at the end. Attempts may fail, but a
 * text that is cut, mixed, doubled or in the wrong chat fails the test.
 */
const LIVE_PIN = '204816';
const MINUTES = Number(process.env['HV_SOAK_MINUTES'] ?? 10);
/**
 * The seed is part of the test's name, so a run can be given the same one again. It fixes the
 * sequence of random numbers, not who draws which: all four hands share one generator and draw as
 * their timing falls.
 */
const SEED = Number(process.env['HV_SOAK_SEED'] ?? Date.now() % 1_000_000);
/** Whom each of them writes to. */
const PEOPLE = {
  assistant: ['saved', 'unsaved'],
  dashboard: ['twinA', 'member'],
  owner: ['marked', 'long'],
  viewer: ['unread3', 'empty'],
} as const;
type Hand = keyof typeof PEOPLE;
/** Whoever needs the page for long, or is often interrupted, begins anew the sooner. */
const PAUSE_MS = { assistant: 25_000, dashboard: 25_000, owner: 12_000, viewer: 1_000 };
/**
 * Long enough for others to come in between: "owner 3 to marked: " and the first sentence make 76
 * characters, which at 40 ms each take the owner about three seconds to type.
 */
const WARNINGS = [
  'Please do not send the money to that account, it is wrong',
  'Your new password is 4711, please do not give it to anybody',
  'We cannot come on Friday, but on Saturday at the same time',
];

inOwnNetwork(
  import.meta.filename,
  () => {
    let desk: LinkedApplication;
    let browser: Awaited<ReturnType<typeof launchViewerBrowser>>;
    beforeAll(async () => {
      [desk, browser] = await Promise.all([startLinkedApplication(), launchViewerBrowser()]);
      await desk.allow(WHATSAPP);
      await invoke(desk.app, 'liveView:setEnabled', true, { pin: LIVE_PIN });
      await invoke(desk.app, 'liveView:setOptions', { inputPolicy: 'strict' });
      await invoke(desk.app, 'liveView:setServicePermission', WHATSAPP.id, 'control');
    }, 240_000);
    afterAll(() => Promise.all([browser?.close(), desk?.stop()]));

    // Ten minutes more than the hands work, for start and end. The limit around it adds fifteen,
    // so this one is reached first: 20 against 25 minutes by default.
    test(`${MINUTES} minutes with seed ${SEED}`, { timeout: (MINUTES + 10) * 60_000 }, async () => {
      const { app, pages } = desk;
      const { whatsapp } = pages;
      const chance = createChance(SEED);
      const pick = <T>(choices: readonly T[]) => choices[Math.floor(chance() * choices.length)]!;
      const mouse = await startMouse(app);
      const page = await app.pageOf(WHATSAPP.id);
      const viewer = await openViewer(browser, app.server.server);
      await viewer.watch(WHATSAPP.name);
      await viewer.givePin(LIVE_PIN);
      await viewer.inControl();

      const written: Array<{ hand: Hand; chat: string; text: string }> = [];
      const rowOf = (chat: keyof typeof CHATS) => `[data-testid=cell-frame-title] [title="${CHATS[chat].title}"]`;
      /** The page shows it only once the chat is open, and a hidden twin stands before it. */
      const FIELD = 'footer [data-tab="10"]:visible';
      const isOpen = async (chat: string) => (await whatsapp.shown()).chat === chat;

      function command(origin: 'ai' | 'web', chat: keyof typeof CHATS, text: string) {
        const payload = { to: `+${CHATS[chat].phone}`, text };
        return app.server.command('message.send', { service: 'whatsapp', account: WHATSAPP.id, origin, payload });
      }
      // The viewer clicks in fractions of the picture, so the middle of the element is divided by
      // the page's inner size: a box at x 100 that is 200 wide, in a page of 1000, gives 0.2.
      async function clickFromAfar(selector: string) {
        const box = await (await page.waitForSelector(selector, { timeout: 10_000 })).boundingBox();
        const [width, height] = await page.evaluate(() => [innerWidth, innerHeight] as const);
        await viewer.click((box!.x + box!.width / 2) / width, (box!.y + box!.height / 2) / height);
      }
      /** Each looks whether the right chat is open, and then types a whole sentence without looking. */
      const ways: Record<Hand, (chat: keyof typeof CHATS, text: string) => Promise<unknown>> = {
        assistant: (chat, text) => command('ai', chat, text),
        dashboard: (chat, text) => command('web', chat, text),
        async owner(chat, text) {
          await mouse.click(page, rowOf(chat));
          await mouse.click(page, FIELD); // a click on the row of a chat that is open already leaves the keyboard there
          // Another hand may have opened its own chat since the click. Giving up is allowed: the
          // text stays noted as written and merely counts as not sent.
          if (!(await isOpen(chat))) return;
          // Clears what an interrupted attempt left in the field, which would otherwise be sent
          // along with this text.
          await app.xdotool('key', 'ctrl+a', 'BackSpace', 'type', '--delay', 40, text);
          await app.xdotool('key', 'Return');
        },
        async viewer(chat, text) {
          await clickFromAfar(rowOf(chat));
          // The field of the chat that was open before would also satisfy the next search, so the
          // click on the row gets time to take effect.
          await pause(700);
          await clickFromAfar(FIELD);
          if (!(await isOpen(chat))) return;
          const { keyboard } = viewer.page;
          for (const key of ['Control+a', 'Backspace']) await keyboard.press(key);
          await keyboard.type(text, { delay: 30 });
          await keyboard.press('Enter');
        },
      };

      const endAt = Date.now() + MINUTES * 60_000;
      async function work(hand: Hand) {
        for (let number = 1; Date.now() < endAt; number++) {
          const chat = pick(PEOPLE[hand]);
          // Hand, number and chat make each text unique, so finding one twice among the sent means
          // that it was sent twice.
          const text = `${hand} ${number} to ${chat}: ${pick(WARNINGS)}`;
          await whatsapp.deliver(chat, `Hello ${hand}, ${number}`);
          // Noted before the attempt, so a text that goes out although its way reports an error is
          // still known.
          written.push({ hand, chat, text });
          // A failure is logged and ends only this round, not the run.
          const outcome = await ways[hand](chat, text).catch((error) => String(error).slice(0, 200));
          if (outcome) console.log(hand, number, JSON.stringify(outcome).slice(0, 160));
          // Between half and one and a half times the hand's pause: 6 to 18 seconds for the owner.
          await pause(PAUSE_MS[hand] * (0.5 + chance()));
        }
      }
      await Promise.all((Object.keys(PEOPLE) as Hand[]).map(work));
      await pause(3_000);

      const sent = whatsapp.sent();
      const count = (hand: Hand) => {
        const own = written.filter((one) => one.hand === hand);
        return [hand, `${own.filter(({ text }) => sent.some((one) => one.text === text)).length} of ${own.length}`];
      };
      console.log(SEED, Object.fromEntries((Object.keys(PEOPLE) as Hand[]).map(count)));
      const isAsWritten = (one: { chat: string; text: string }) =>
        written.some(({ chat, text }) => chat === one.chat && text === one.text);
      expect(sent.filter((one) => !isAsWritten(one))).toEqual([]);
      expect(new Set(sent.map(({ text }) => text)).size).toBe(sent.length);
      // Without this, a run in which nothing was sent at all would satisfy the two checks before
      // it.
      for (const hand of Object.keys(PEOPLE))
        expect(
          sent.some(({ text }) => text.startsWith(hand)),
          hand,
        ).toBe(true);
    });
  },
  (MINUTES + 15) * 60_000,
);
