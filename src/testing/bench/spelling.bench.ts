// What the spell check costs whoever types, and how long the menu of a misspelled word takes.
import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { type Application, prepareApplication } from '../desk/application';
import { invoke } from '../desk/two-applications';
import { startSite } from '../fixtures/test-sites';
import { type Figure, median } from './figure';
import { watchCpuSeconds } from './processes';

/**
 * Times typing and right clicks in a textarea that a local site serves as a service of the started
 * application. The page notes its keys and clicks in globals that the functions read back through
 * evaluate, and the shell page tells when a menu is drawn. The menus are measured before the
 * typing, because measureTyping switches the spell check on and off and leaves it off.
 */
const ID = 'custom-000001';
const ROUNDS = 4;
const KEY_PAUSE_MS = 40;
/** Until a changed setting has reached the open pages, and until nothing is left to do after the last key. */
const SETTLE_MS = 2_000;
/** Between the mouse's arrival at a word and the click. */
const REST_MS = 400;
const MESSAGE =
  'Terima kasih, pesanannya sudah kami trima. We will send your ordr tomorrow morning, seperti biasa. '.repeat(2);
/**
 * A word must not occur twice in its list or inside an earlier text, since measureMenus finds its
 * place with indexOf.
 */
const WORDS = {
  wrong: ['wrold', 'apakha', 'tomorow', 'selamt', 'recieve', 'kemarn', 'mornign'],
  right: ['world', 'apakah', 'tomorrow', 'selamat', 'receive', 'kemarin', 'morning'],
} as const;

const FONT = '20px monospace';
/**
 * The textarea has no border or padding and shares its monospace font with the canvas, so letter n
 * begins at n times letterWidth. A wait runs from the key's own timestamp, so time in which the
 * page was too busy to handle the key counts too.
 */
const PAGE = `<style>textarea { display: block; width: 100%; height: 300px; border: 0; padding: 0; font: ${FONT} }</style>
<textarea autofocus></textarea><script>
  var waits = [], clickedAt = 0;
  var letterWidth = Object.assign(document.createElement('canvas').getContext('2d'), { font: '${FONT}' }).measureText('x').width;
  onkeydown = ({ timeStamp }) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => waits.push(performance.now() - timeStamp);
    port2.postMessage(0); // comes after the frame
  });
  oncontextmenu = ({ timeStamp }) => { clickedAt = performance.timeOrigin + timeStamp };
</script>`;

/** Runs in the shell page: when the next menu is drawn. */
const NEXT_MENU = `new Promise((done) => {
  const isOpen = () => [...document.body.children].some(({ shadowRoot }) => shadowRoot?.querySelector('[role=menuitem]'));
  const look = () => requestAnimationFrame(isOpen() ? () => done(performance.timeOrigin + performance.now()) : look);
  look();
})`;

type Round = { waitMs: number; processorMs: number };

/**
 * Empties the text and the waits first, so that a round holds its own keys alone. The processor is
 * watched until after the settling pause, which adds the work that trails behind the last key.
 */
async function type(app: Application, page: Page, text: string): Promise<Round> {
  await page.evaluate(`document.querySelector('textarea').value = ''; waits = []`);
  await page.locator('textarea').click();
  const readCpu = watchCpuSeconds(app.processId());
  await app.xdotool('type', '--delay', KEY_PAUSE_MS, text);
  await pause(SETTLE_MS);
  const waitsMs = await page.evaluate<number[]>('waits');
  return { waitMs: median(waitsMs), processorMs: 1_000 * readCpu() };
}

/**
 * Even rounds run with the check and odd ones without, so that a machine growing slower weighs on
 * both sides alike. Each side gets 4 of the 8 rounds.
 */
async function measureTyping(app: Application, page: Page) {
  const rounds: Record<'with' | 'without', Round[]> = { with: [], without: [] };
  for (let round = 0; round < 2 * ROUNDS; round++) {
    const enabled = round % 2 === 0;
    await invoke(app, 'settings:update', { spellcheck: { enabled } });
    await pause(SETTLE_MS);
    rounds[enabled ? 'with' : 'without'].push(await type(app, page, MESSAGE));
  }
  return rounds;
}

/**
 * The letter counts from the start of the text and may be a fraction. The height is fixed at 10
 * pixels, so the word has to stand in the first line.
 */
async function measureMenu(app: Application, page: Page, letter: number): Promise<number> {
  const shell = app.pages().find((one) => one.url().startsWith('isolated-app:'))!;
  const position = { x: letter * (await page.evaluate<number>('letterWidth')), y: 10 };
  await page.locator('textarea').hover({ position });
  await pause(REST_MS);
  // Not awaited yet: the shell must be looking before the click, or it could miss the first frame
  // with the menu.
  const drawnAt = shell.evaluate<number>(NEXT_MENU);
  await page.locator('textarea').click({ button: 'right', position });
  // The two times come from different pages; both are based on timeOrigin, which makes them
  // comparable.
  const time = (await drawnAt) - (await page.evaluate<number>('clickedAt'));
  // NEXT_MENU would take a menu that is still open for the next one.
  await app.xdotool('key', 'Escape');
  return time;
}

async function measureMenus(app: Application, page: Page, words: readonly string[]): Promise<number[]> {
  const text = words.join(' a ');
  await type(app, page, `${text} `);
  const times: number[] = [];
  for (const word of words) {
    // The middle of the word: 'apakha' begins at 8, after 'wrold a ', and has 6 letters, so the
    // mouse goes to 11.
    times.push(await measureMenu(app, page, text.indexOf(word) + word.length / 2));
  }
  return times;
}

/** Nobody has typed. The mouse rests on the word for a moment, as a person's does. */
async function measureOldDraft(app: Application, page: Page): Promise<number> {
  await page.evaluate(`document.querySelector('textarea').value = 'wrold peace'`);
  return measureMenu(app, page, 2);
}

export async function measure(): Promise<Figure[]> {
  const site = await startSite('Notes', PAGE);
  const app = await prepareApplication({ services: [{ id: ID, type: 'custom', name: 'Notes', url: site.url }] });
  const dictionaries = 'resources/dictionaries';
  cpSync(resolve(import.meta.dirname, '../../..', dictionaries), join(app.appFolder, dictionaries), {
    recursive: true,
  });
  try {
    await app.start();
    const page = await app.pageOf(ID);
    await pause(SETTLE_MS);

    const oldDraft = await measureOldDraft(app, page);
    const wrong = await measureMenus(app, page, WORDS.wrong); // first, as after a start
    const right = await measureMenus(app, page, WORDS.right);
    const typing = await measureTyping(app, page);
    // Here "browsers" holds the same application without the check; no other browser takes part.
    const compare = (name: keyof Round) => ({
      unit: 'ms',
      ours: median(typing.with.map((round) => round[name])),
      browsers: median(typing.without.map((round) => round[name])),
      besideName: 'without',
      aim: 'at most 1.1 times',
    });
    const menu = { unit: 'ms', besideName: 'right word', aim: '200 ms' };
    return [
      { name: 'menu of the first word in an old draft', ...menu, ours: oldDraft, browsers: median(right) },
      { name: 'typed letter until it is drawn', ...compare('waitMs') },
      { name: 'processor for 200 letters', ...compare('processorMs') },
      { name: 'menu of a misspelled word', ...menu, ours: median(wrong), browsers: median(right) },
      { name: 'the slowest of them', ...menu, ours: Math.max(...wrong), browsers: Math.max(...right) },
    ];
  } finally {
    await app.stop();
    await site.stop();
  }
}
