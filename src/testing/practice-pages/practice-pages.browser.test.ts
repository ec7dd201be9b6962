// The practice pages by themselves, in a plain browser: whoever tests against them must be able to trust them.
import assert from 'node:assert/strict';
import type { Browser, CDPSession, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { launchPlainBrowser } from '../desk/plain-browser';
import {
  CHATS,
  type PracticePage,
  type PracticePages,
  type Setup,
  startPracticePages,
  UNKNOWN,
} from './practice-pages';

const PARTS = {
  whatsapp: { editor: '#main .editor', button: '#main .go', bubble: '#main .bubble', scroller: '.history' },
  telegram: {
    editor: '.chat.active .input-message-input:not(.input-field-input-fake)',
    button: '.chat.active .btn-send',
    bubble: '.chat.active .bubble[data-mid]',
    scroller: '.chat.active .scrollable',
  },
};

let pages: PracticePages;
let browser: Browser;
let page: Page;
let protocol: CDPSession;
let site: PracticePage;
let parts: (typeof PARTS)['whatsapp'];
const errors: string[] = [];

beforeAll(async () => {
  pages = await startPracticePages({ delayMs: 30 });
  browser = await launchPlainBrowser();
  page = await browser.newPage({ viewport: { width: 1_200, height: 800 } });
  page.setDefaultTimeout(15_000);
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  protocol = await page.context().newCDPSession(page);
});
afterEach(() => assert.deepEqual(errors.splice(0), []));
afterAll(async () => {
  await browser.close();
  await pages.stop();
});

async function open(kind: keyof typeof PARTS, setup: Partial<Setup> = {}) {
  [site, parts] = [pages[kind], PARTS[kind]];
  if (!page.url().startsWith(site.url)) {
    await page.goto(site.url);
    await site.shown();
  }
  await site.reset(setup);
}

/** Runs in an isolated world, as an automation would. */
async function isolated(expression: string) {
  const { frameTree } = await protocol.send('Page.getFrameTree');
  const world = await protocol.send('Page.createIsolatedWorld', { frameId: frameTree.frame.id });
  const answer = await protocol.send('Runtime.evaluate', {
    expression,
    contextId: world.executionContextId,
    returnByValue: true,
  });
  assert.equal(answer.exceptionDetails, undefined);
  return answer.result.value;
}

const inEditor = (code: string) =>
  isolated(`{ const editor = document.querySelector('${parts.editor}');
    editor.focus(); getSelection().selectAllChildren(editor); getSelection().collapseToEnd(); ${code} }`);
const insert = (text: string) =>
  inEditor(`document.execCommand('insertText', false, ${JSON.stringify(text)}); editor.textContent`);
const paste = (text: string) =>
  inEditor(`const clipboardData = new DataTransfer(); clipboardData.setData('text/plain', ${JSON.stringify(text)});
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))`);
const enter = (shiftKey = false) =>
  inEditor(
    `editor.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, shiftKey: ${shiftKey}, bubbles: true, cancelable: true }))`,
  );
const scrollTo = (top: number) => isolated(`document.querySelector('${parts.scroller}').scrollTop = ${top}`);
const shows = (shown: object) => expect.poll(site.shown).toMatchObject(shown);
const hasSent = (...texts: string[]) => expect.poll(() => site.sent().map(({ text }) => text)).toEqual(texts);
const counts = (selector: string, count: number) => expect.poll(() => page.locator(selector).count()).toBe(count);

for (const kind of ['whatsapp', 'telegram'] as const) {
  for (const layout of ['today', 'older'] as const) {
    describe(`${kind}, ${layout}`, () => {
      test('a person chats by hand; messages and drafts outlive a reload', async () => {
        await open(kind, { layout });
        assert.match(await page.title(), /^\(6\) /);
        await page.getByText(CHATS.unread3.title).click();
        await shows({ chat: 'unread3' });
        await expect.poll(() => page.title()).toMatch(/^\(5\) /);
        await page.keyboard.type('One');
        await page.keyboard.press('Shift+Enter');
        await page.keyboard.press('Shift+Enter');
        await page.keyboard.type('two 🎉');
        await page.keyboard.press('Enter');
        await expect.poll(site.sent).toEqual([{ chat: 'unread3', text: 'One\n\ntwo 🎉' }]);
        await shows({ editorText: '' });
        await page.keyboard.type('Half');
        await page.keyboard.press('Escape');
        await shows({ chat: null });

        await site.reload();
        assert.equal((await site.switchChat('unread3')).editorText, 'Half');
        await page.locator(parts.bubble).last().getByAltText('🎉').waitFor();
        await page.locator(parts.button).click();
        await hasSent('One\n\ntwo 🎉', 'Half');
        assert.equal(site.loads().length, 1);
      });

      test('takes made-up input from an isolated world, while its own world is spoilt', async () => {
        await open(kind, { layout });
        const { result } = await protocol.send('Runtime.evaluate', {
          expression: `JSON.stringify(1) + document.querySelector('body')`,
        });
        assert.equal(result.value, '"spoilt"null');
        await site.switchChat('empty');
        await insert('One');
        await shows({ editorText: 'One' });
        if (kind === 'telegram' && layout === 'older') await inEditor(`document.execCommand('insertLineBreak')`);
        else await enter(true);
        await shows({ editorText: 'One\n' });
        await insert('two');
        await shows({ editorText: 'One\ntwo' });
        await paste('!\n\nthree');
        await shows({ editorText: 'One\ntwo!\n\nthree' });
        await enter();
        await hasSent('One\ntwo!\n\nthree');
      });

      test('shows the faults of typing and sending', async () => {
        await open(kind, { layout, takesOnlyPaste: true, sendsBy: 'button', bubble: 'fails' });
        await site.switchChat('saved');
        assert.equal(await insert('Lost'), '');
        await paste('Kept');
        await shows({ editorText: 'Kept' });
        assert.equal(await insert('Lost'), 'Kept');
        await enter();
        await page.locator(parts.button).click();
        await expect.poll(() => site.chat('saved').messages.at(-1)).toMatchObject({ text: 'Kept', status: 'failed' });
        await hasSent('Kept');

        await site.set({ takesOnlyPaste: false, switchAfter: { characters: 4, to: 'drafted' } });
        await page.locator(parts.editor).click();
        await page.keyboard.insertText('Four');
        await shows({ chat: 'drafted', editorText: CHATS.drafted.draft });
        assert.equal(site.chat('saved').draft, 'Four');
      });

      test('loads history at the top, and moves a row up also in a replaced list', async () => {
        await open(kind, { layout });
        await site.switchChat('long');
        await counts(parts.bubble, 15);
        await scrollTo(0);
        await counts(parts.bubble, 30);

        await site.replaceList();
        await site.deliver('farDown', 'From far below');
        const topOf = async (text: string) => (await page.getByText(text).boundingBox())!.y;
        assert.ok((await topOf('From far below')) < (await topOf(CHATS.saved.title)));
        assert.equal(site.unreadChats(), 7);
      });
    });
  }
}

describe('whatsapp', () => {
  for (const layout of ['today', 'older'] as const) {
    test(`${layout}: a search finds a number in contacts and groups, and only the drawer shows it`, async () => {
      await open('whatsapp', { layout });
      await page.locator('#side .box').fill(CHATS.member.phone);
      await counts('#pane-side .cell', 2);
      await page.getByText(CHATS.member.title).click();
      await shows({ chat: 'member', search: CHATS.member.phone });
      await page.getByTestId('conversation-info-header').click();
      await page.locator('.drawer').getByText('+62 812-7777-0001').waitFor();
      await page.getByLabel('Close').click();
      await page.getByLabel('Cancel search').click();
      await shows({ search: null, hasDrawer: false });
    });
  }

  test('the address with a number opens its chat or a dialog', async () => {
    await open('whatsapp');
    await page.goto(`${site.url}send?phone=${CHATS.stranger.phone}`);
    await shows({ chat: 'stranger', hasDialog: false });
    await page.goto(`${site.url}send?phone=${UNKNOWN.phone}`);
    await page.getByText('shared via url is invalid').waitFor();
    await site.set({ phoneDialog: 'use_here' });
    await page.goto(`${site.url}send?phone=${CHATS.saved.phone}`);
    await page.getByRole('button', { name: 'Use here' }).click();
    await shows({ chat: 'saved', hasDialog: false });
  });
});

describe('telegram', () => {
  const goTo = (fragment: string) => isolated(`location.hash = '${fragment}'`);

  test('fragments open chats in layers without a load, and Escape closes the top one', async () => {
    await open('telegram');
    await goTo('#@sari_w');
    await shows({ chat: 'saved' });
    await goTo(`#?tgaddr=${encodeURIComponent(`tg://resolve?phone=${CHATS.stranger.phone}`)}`);
    await shows({ chat: 'stranger' });
    await page.keyboard.press('Escape');
    await shows({ chat: 'saved' });
    await page.keyboard.press('Escape');
    await shows({ chat: null });
    await counts(`.chat.active .top [data-peer-id="${CHATS.saved.peerId}"]`, 1);
    await goTo(`#@${UNKNOWN.username}`);
    await counts('.toast:visible', 1);
    await goTo(`#${CHATS.channel.peerId}`);
    await counts('.chat-join:visible', 1);
    await counts('.input-message-input[contenteditable="false"]', 1);
    assert.deepEqual(site.loads(), []);
  });

  test('a second trigger during a send sends again, and signs become formatting', async () => {
    await open('telegram', { stepMs: { worker: 300 } });
    await site.switchChat('empty');
    await page.keyboard.type('- so *very* good');
    await isolated(`{ const button = document.querySelector('.btn-send'); button.click(); button.click() }`);
    const sent = { chat: 'empty', text: '• so very good', isFormatted: true };
    await expect.poll(site.sent).toEqual([sent, sent]);
  });

  test('during a switch a send goes to the new chat, though the old one still shows', async () => {
    await open('telegram');
    await site.switchChat('drafted');
    await site.set({ stepMs: { open: 60_000 } });
    await page.getByText(CHATS.saved.title).click();
    await page.locator(parts.button).click();
    await expect.poll(site.sent).toEqual([{ chat: 'saved', text: CHATS.drafted.draft.trim() }]);
  });

  test('a chat opens at its first unread message and loads downwards', async () => {
    await open('telegram');
    await site.switchChat('backlog');
    assert.match(await page.locator(parts.bubble).first().innerText(), /^Message 41/);
    await scrollTo(100_000);
    await counts(parts.bubble, 30);
  });

  test('a click on a global search result is recorded', async () => {
    await open('telegram');
    await page.getByPlaceholder('Search').fill(CHATS.farDown.title);
    await counts('.search-group-contacts .row', 2);
    await page.getByText(`@${CHATS.namesake.username}`).click();
    await shows({ chat: 'namesake' });
    assert.deepEqual(site.missteps(), ['global_result']);
    await page.getByLabel('Back').click();
    await shows({ search: null });
  });
});
