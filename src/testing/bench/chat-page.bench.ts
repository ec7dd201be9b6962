// What a long past costs in the chat's window: opening it, a keystroke and a send, each until it is painted. It runs in
// a plain browser over the played core.
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { showBuiltPage } from '../desk/plain-browser';
import { bundleStandInCore } from '../played-core/bundle';
import { hexId, SLOT } from '../played-core/chat-samples';
import { type Figure, median } from './figure';

const ROUNDS = 15;
const SCROLLED_BACK = 10_000;

type Times = { open: number; key: number; send: number };

/** Runs in the page: the time from the next such event until `isThere` is painted. */
function untilPainted({ event, text }: { event: string; text: string | null }) {
  return new Promise<number>((done) => {
    const start = (happened: Event) => {
      const look = () =>
        requestAnimationFrame(() => {
          const rows = [...document.querySelectorAll('[role=log] [data-message]')];
          if (text !== null && !rows.some((row) => row.textContent!.includes(text))) {
            look();
            return;
          }
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => done(performance.now() - happened.timeStamp);
          port2.postMessage(null);
        });
      look();
    };
    window.addEventListener(event, start, { once: true, capture: true });
  });
}

async function timed(page: Page, event: string, text: string | null, act: () => Promise<unknown>) {
  const time = page.evaluate(untilPainted, { event, text });
  await page.evaluate(() => null); // so that the page listens
  await act();
  return time;
}

async function write(page: Page): Promise<Omit<Times, 'open'>> {
  const keys: number[] = [];
  const sends: number[] = [];
  await page.getByRole('textbox', { name: /Write a message/ }).focus();
  for (let round = 0; round < ROUNDS; round++) {
    const text = `Kabar ${round}!`;
    await page.keyboard.insertText(text.slice(0, -1));
    keys.push(await timed(page, 'keydown', null, () => page.keyboard.press('!')));
    sends.push(await timed(page, 'keydown', text, () => page.keyboard.press('Enter')));
  }
  return { key: median(keys), send: median(sends) };
}

async function scrollBack(page: Page) {
  const first = () => page.getByRole('log').locator('[data-message]').first().getAttribute('data-message');
  const start = Number.parseInt((await first())!, 16);
  while (start - Number.parseInt((await first())!, 16) < SCROLLED_BACK) {
    await page.evaluate(() => {
      document.querySelector('[role=log]')!.scrollTop = 0;
    });
  }
}

export async function measure(): Promise<Figure[]> {
  const shown = await showBuiltPage(resolve(import.meta.dirname, '../../../dist/ui'), await bundleStandInCore());

  async function tryPast(scene: string, goBack: boolean): Promise<Times> {
    const page = await shown.newPage({ viewport: { width: 1_200, height: 800 } });
    await page.goto(`${shown.address}?lang=en&scene=${scene}`);
    await page.getByRole('article').last().waitFor();
    await page.evaluate(
      ([slot, id]) =>
        (window as unknown as { hv: { invoke(...words: unknown[]): unknown } }).hv.invoke('hvchat:readMessages', slot, {
          conversation_id: id,
          limit: 1,
        }),
      [SLOT, hexId(101)] as const,
    );
    const row = page.getByRole('option', { name: /^Sari/ });
    const open = await timed(page, 'click', '@sari_w', () => row.click());
    if (goBack) await scrollBack(page);
    const times = { open, ...(await write(page)) };
    await page.close();
    return times;
  }

  try {
    const short = await tryPast('chatShort', false);
    const long = await tryPast('chatLong', false);
    const scrolled = await tryPast('chatLong', true);
    const figure = (name: string, ours: number, browsers: number): Figure => ({
      name,
      unit: 'ms',
      ours,
      browsers,
      besideName: '100 messages',
      aim: 'at most 1.5 times',
    });
    return [
      figure('opening 100,000 messages', long.open, short.open),
      figure('a keystroke there', long.key, short.key),
      figure('a send there', long.send, short.send),
      figure('a keystroke, 10,000 messages back', scrolled.key, short.key),
      figure('a send, 10,000 messages back', scrolled.send, short.send),
    ];
  } finally {
    await shown.stop();
  }
}
