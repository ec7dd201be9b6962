// A person types in a service: misspelled words are underlined, and a right click on one mends it.
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { makeBrowserDictionary } from '../../../scripts/browser-dictionary.mjs';
import { type Application, prepareApplication } from '../desk/application';
import { hasProgram } from '../desk/private-desktop';
import { startSite, type TestSite } from '../fixtures/test-sites';

/**
 * Types into a plain text field with the desktop's keyboard and finds misspelled words by the red
 * pixels below them in a screenshot. Small dictionaries are written into the application's folder,
 * one before its start and one after. The tests share one application and run in order: the third
 * switches a language off, the fourth removes the page's own field, and the last looks back at the
 * windows seen since the start. A new test that needs the field therefore belongs before the
 * fourth.
 */
const ID = 'custom-00000a';
const FONT = '24px monospace';
const FIELD = `<style>textarea{display:block;width:100%;height:200px;box-sizing:border-box;border:0;padding:0;font:${FONT};background:#fff;color:#000}</style>
  <textarea autofocus></textarea>`;
const LETTERS = [...'abcdefghijklmnopqrstuvwxyz'];
/** So many that the browser's file needs its widest tables. */
const MANY_WORDS = LETTERS.flatMap((one) => LETTERS.flatMap((two) => LETTERS.map((three) => `zz${one}${two}${three}`)));
/**
 * The affix rules are put to use: nulis/m also allows "menulis", and world/S allows "worlds".
 * Among the many words, which are 26 × 26 × 26 = 17576, is "zzxqj", so the first test expects no
 * line under it.
 */
const DICTIONARIES = {
  id: ['SET ISO8859-1\nPFX m Y 1\nPFX m 0 me .\n', ['nulis/m', 'apakah']],
  'en-US': [
    'SET UTF-8\nTRY esianrtolcdugmphbyfvkwz\nSFX S Y 1\nSFX S 0 s .\n',
    ['world/S', 'hello', 'voilà', ...MANY_WORDS],
  ],
} as const;

let app: Application;
let site: TestSite;
/** The windows in it, each time when one comes or goes. */
let taskbar = '';
beforeAll(async () => {
  site = await startSite('Notes', FIELD);
  app = await prepareApplication({ services: [{ id: ID, type: 'custom', name: 'Notes', url: site.url }] });
  mkdirSync(dictionariesFolder());
  bringDictionary('id');
  // Watches from before the start, so that the application's first window is recorded as well.
  const watch = app.desktop.start('xprop', ['-root', '-spy', '_NET_CLIENT_LIST']);
  watch.stdout?.on('data', (news) => {
    taskbar += news;
  });
  await app.start();
  bringDictionary('en-US'); // as after a first start
});
afterAll(() => Promise.all([app?.stop(), site.stop()]));

const dictionariesFolder = () => join(app.appFolder, 'resources/dictionaries');
/**
 * Writes the word list with its length on the first line, for id "2", "nulis/m", "apakah", and the
 * browser's own format made from the same bytes. Calling it while the application runs is allowed:
 * the finished file appears under its name in one step.
 */
function bringDictionary(language: keyof typeof DICTIONARIES) {
  const [affixes, words] = DICTIONARIES[language];
  const files = { affixes: Buffer.from(affixes), words: Buffer.from([words.length, ...words].join('\n')) };
  const file = join(dictionariesFolder(), language);
  writeFileSync(`${file}.aff`, files.affixes);
  writeFileSync(`${file}.dic`, files.words);
  writeFileSync(`${file}.new`, makeBrowserDictionary(files));
  renameSync(`${file}.new`, `${file}.bdic`); // the last one, and whole
}

const soon = (read: () => unknown) => expect.poll(read, { timeout: 20_000 });
/**
 * The application's own page, in which the menu of a right click is drawn; the service's page does
 * not contain it.
 */
const shell = () => app.pages().find((page) => page.url().startsWith('isolated-app:'))!;
const field = async () => (await app.pageOf(ID)).locator('textarea');
const text = async () => (await field()).inputValue();
const choose = (entry: string) => shell().getByRole('menuitem', { name: entry }).click();

/** Which words of the field's one line are underlined in red. */
async function markedWords() {
  const page = await app.pageOf(ID);
  const { width, height, data } = PNG.sync.read(await page.screenshot());
  // The screenshot has four bytes for each pixel, so a pixel starts at (y * width + x) * 4, with
  // red, green and blue in that order.
  const isRed = (at: number) => data[at]! > 180 && data[at + 1]! < 110 && data[at + 2]! < 110;
  const redIn = (left: number, right: number) => {
    let count = 0;
    for (let y = 0; y < height; y++) for (let x = left; x < right; x++) if (isRed((y * width + x) * 4)) count++;
    return count;
  };
  const letter = await letterWidth();
  // All letters are equally wide, so the index of a word gives its columns: with letters of 14.4
  // pixels, "menulis" at index 6 reaches from 87 to 187. Rounding inwards keeps the neighbours
  // out, and up to 8 red pixels do not count as a line. This holds only while the text stays on
  // one line from the left edge and a screenshot pixel equals a CSS pixel.
  return [...(await text()).matchAll(/\S+/g)]
    .filter(({ 0: word, index }) => redIn(Math.ceil(index * letter), Math.floor((index + word.length) * letter)) > 8)
    .map(([word]) => word);
}

/** Types it anew: when dictionaries or languages change, the browser looks only at what is typed from then on. */
async function markedIn(words: string) {
  await app.xdotool('key', 'ctrl+a');
  await app.xdotool('type', '--delay', 30, words);
  await pause(500);
  return markedWords();
}

/**
 * Measured in the page with the field's own font, as the width of a monospace letter depends on
 * the fonts of the computer.
 */
const letterWidth = async () =>
  (await app.pageOf(ID)).evaluate<number>(
    `Object.assign(document.createElement('canvas').getContext('2d'), { font: '${FONT}' }).measureText('x').width`,
  );

/** With the desktop's own mouse: a page's menu opens for nobody else. */
async function rightClick(word: string) {
  // The middle of the word's first occurrence: "wrold" at index 0 gives 2.5 letters. 20 pixels
  // down is still within the first line.
  const place = { x: ((await text()).indexOf(word) + word.length / 2) * (await letterWidth()), y: 20 };
  await (await field()).click({ button: 'right', position: place });
}

test('misspelled words are underlined, and a right click mends them', async () => {
  await (await field()).click(); // while a test is attached, a page believes to have the keyboard, and may not have it
  await soon(() => markedIn('wrold menulis worlds apakha zzxqj gggggggg ')).toEqual(['wrold', 'apakha', 'gggggggg']);

  await rightClick('wrold');
  await choose('world');
  await soon(text).toBe('world menulis worlds apakha zzxqj gggggggg ');
  await rightClick('apakha');
  await choose('apakah');
  await soon(text).toBe('world menulis worlds apakah zzxqj gggggggg ');
  await rightClick('gggggggg');
  await shell().getByRole('menuitem', { name: 'No spelling suggestions' }).waitFor();
  await choose('Add to dictionary');
  // Reads the marks without typing anew: the line must vanish from a word that already stands
  // there.
  await soon(markedWords).toEqual([]);
  await rightClick('gggggggg');
  // count() does not wait, so an entry that is there in any case shows first that the menu has
  // opened.
  await shell().getByRole('menuitem', { name: 'Select all' }).waitFor();
  expect(await shell().getByRole('menuitem', { name: 'Add to dictionary' }).count()).toBe(0);
  await app.xdotool('key', 'Escape');
});

test('what is typed right after the choice stands behind the word, also in a busy page', async () => {
  const page = await app.pageOf(ID);
  // Blocks the page for 80 of every 100 ms, so the correction and the next key reach it while it
  // is occupied. The number is kept to end this afterwards.
  const busy = await page.evaluate<number>(`setInterval(() => {
    for (const from = performance.now(); performance.now() - from < 80;);
  }, 100)`);
  await (await field()).click();
  for (const letter of 'kopi') {
    await soon(() => markedIn('wrold ')).toEqual(['wrold']);
    await rightClick('wrold');
    await shell().getByRole('menuitem', { name: 'world' }).waitFor();
    // The letter follows the choice after 30 ms. It must land directly behind the mended word and
    // before the space, as in "worldk ".
    await app.xdotool('key', 'Down', 'key', '--delay', 0, 'Return', 'sleep', 0.03, 'key', letter);
    await soon(text).toBe(`world${letter} `);
  }
  await page.evaluate(`clearInterval(${busy})`);
});

test('the chosen languages count at once in open pages', async () => {
  await app.ui.getByTestId('sidebar-settings').click();
  await app.ui.getByRole('tab', { name: 'System' }).click();
  const languages = app.ui.getByRole('group', { name: /Spell check languages/ });
  await soon(() => languages.getByRole('button').allTextContents()).toEqual(['Bahasa Indonesia', 'English (US)']);
  // Both languages are on, so this click switches Indonesian off; "menulis" is then unknown while
  // "worlds" stays right.
  await languages.getByRole('button', { name: 'Bahasa Indonesia' }).click();
  await app.ui.keyboard.press('Escape');
  await (await field()).click();
  await soon(() => markedIn('menulis worlds ')).toEqual(['menulis']);
});

test('a word in a frame of another site is mended there, too', async () => {
  // Another host than the page's own makes the frame a different site.
  const frame = await startSite('Frame', FIELD, '127.0.0.1');
  onTestFinished(frame.stop);
  const page = await app.pageOf(ID);
  await page.evaluate(`document.querySelector('textarea').remove();
    document.body.insertAdjacentHTML('afterbegin', '<iframe src="${frame.url}" style="width:100%;height:220px;border:0"></iframe>')`);
  const inner = page.frameLocator('iframe').locator('textarea');
  await inner.click();
  await app.xdotool('type', '--delay', 30, 'a wrold b ');
  await soon(() => inner.inputValue()).toBe('a wrold b ');
  // Four letters from the left lies within "wrold", which covers letters 2 to 7 of the line.
  await inner.click({ button: 'right', position: { x: 4 * (await letterWidth()), y: 20 } });
  await choose('world');
  await soon(() => inner.inputValue()).toBe('a world b ');
});

test.runIf(hasProgram('xprop'))(
  'whatever the browser was told of languages and words, the taskbar showed one window',
  () => {
    // Each change of the list adds to the text, so a window that was closed and opened anew would
    // leave a second id.
    expect(new Set(taskbar.match(/0x[\da-f]+/g)).size).toBe(1);
  },
);
