import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { setTimeout } from 'node:timers/promises';
import { promisify } from 'node:util';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openView, until } from '../../../testing/host-contract/desk';
import { createContractDesk, type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';
import type { Page, Window } from '../../api';

let desk: RealDesk;
let run: Awaited<ReturnType<RealDesk['start']>>;

const FORM = `<!doctype html><body style="margin:0;height:4000px">
  <textarea id="field" style="position:fixed;left:200px;top:100px;width:100px;height:40px"></textarea>
  <script>
    blurs = 0; onblur = () => blurs++;
    onclick = () => setTimeout(() => { field.blur(); field.focus() }, 300); // as chats put the caret into their composer
  </script>`;
const AROUND = '/around?';
const around = (address: string) => `<!doctype html><body style="margin:0">
  <iframe src="${address}" style="position:fixed;left:0;top:0;width:100%;height:100%;border:0"></iframe>`;
const ZOOM = 1.5;
/** Runs in a page. */
const stayBusy = `(forMs) => { const from = performance.now(); while (performance.now() - from < forMs); }`;
/** Beside the field, unless the zoom is counted in. */
const IN_FIELD = { x: 290 * ZOOM, y: 130 * ZOOM, button: 'left', clickCount: 1 } as const;

beforeAll(async () => {
  desk = await startRealDesk(({ url = '' }, response) => {
    const page = url.startsWith(AROUND) ? around(decodeURIComponent(url.slice(AROUND.length))) : FORM;
    return Boolean(response.writeHead(200, { 'Content-Type': 'text/html' }).end(page));
  });
  run = await desk.start();
});
afterAll(async () => {
  await run?.end();
  await desk?.stop();
});
afterEach(async () => {
  for (const window of run.host.app.windows()) {
    if (window.isMinimized) await show(window);
    window.destroy();
  }
});

/** In the form, which can lie in a frame. */
const read = (page: Page, code: string) => (page.mainFrame!.framesBelow[0] ?? page.mainFrame!).run(code);
const xdotool = (...words: string[]) => promisify(execFile)('xdotool', words, { env: desk.environment });
async function show(window: Window) {
  window.show();
  await until(() => !window.isMinimized && window.isFocused, 'the window in front');
}

/** The person has the caret in one page; the other one is out of sight. */
async function open(address = desk.sites.second) {
  const { window, page: own } = openView(createContractDesk(desk, run.host), 'persist:own');
  const view = run.host.createView({ partition: 'persist:watched', firstScript: 'service-page' });
  window.addView(view);
  view.setBounds({ x: 0, y: 0, width: 700, height: 500 });
  view.setVisible(false);
  view.holdRealSize();
  await Promise.all([own.load(desk.sites.first), view.page.load(address)]);
  view.page.setZoom(ZOOM);
  await until(() => read(view.page, `devicePixelRatio === ${ZOOM} && innerWidth > 400`), 'the zoom');
  await until(() => window.isFocused, 'the window in front');
  own.focus();
  await takesKeys(own);
  return { window, own, watched: view.page };
}

async function takesKeys(page: Page) {
  await until(async () => {
    await read(page, 'field.focus(); onkeyup = () => { window.heard = true }; 0');
    await xdotool('key', 'End');
    return read(page, 'window.heard');
  }, 'a real key');
  await read(page, 'heard = false; blurs = 0');
}

async function write({ remote }: Page, text: string) {
  await remote.send([{ type: 'mouseDown', ...IN_FIELD }]);
  await remote.send([{ type: 'mouseUp', ...IN_FIELD }]);
  await remote.send([{ type: 'text', text: `${text}?` }]);
  await remote.send([{ type: 'keyDown', key: 'Backspace', code: 'Backspace' }]);
  await remote.send([{ type: 'keyUp', key: 'Backspace', code: 'Backspace' }]);
}

/** Each key reaches its own page. */
async function typeAtOnce(own: Page, watched: Page) {
  const typed = '0123456789'.repeat(20);
  let isTyping = true;
  const typing = xdotool('type', '--delay', '25', typed).finally(() => {
    isTyping = false;
  });
  let written = '';
  do {
    await write(watched, 'x');
    written += 'x';
  } while (isTyping);
  await typing;
  const readFields = () => Promise.all([read(own, 'field.value'), read(watched, 'field.value')]);
  await expect.poll(readFields).toEqual([typed, written]);
}

test('the person and a viewer type at once, and each key reaches its own page', async () => {
  const { own, watched } = await open();
  let focusings = 0;
  watched.onFocused(() => focusings++);
  await typeAtOnce(own, watched);
  assert.deepEqual([focusings, own.isFocused, await read(watched, 'blurs')], [0, true, 0]);

  watched.remote.end();
  await until(async () => !(await read(watched, 'document.hasFocus()')), 'the end of the pretence');
});

for (const [name, site] of [
  ['the same site', 'second'],
  ['another site', 'first'],
] as const) {
  test(`the same if the viewer's field lies in a frame of ${name}, and also while the window is away`, async () => {
    const { window, own, watched } = await open(desk.sites.second + AROUND + encodeURIComponent(desk.sites[site]));
    await typeAtOnce(own, watched);
    await read(watched, 'field.value = ""');
    window.minimize();
    await until(() => window.isMinimized && !window.isFocused, 'the window to go');
    await write(watched, 'away');
    assert.equal(await read(watched, 'field.value'), 'away');
  });
}

test("a watched page that is busy for seconds takes none of the person's keys", async () => {
  const { own, watched } = await open();
  await read(watched, `setInterval(${stayBusy}, 20, 2_500); 0`);
  await typeAtOnce(own, watched);
});

test('a page that tells late of its focus does not get the keyboard in place of its owner', async () => {
  const { window, own, watched } = await open();
  const late = run.host.createView({ partition: 'persist:late', firstScript: 'service-page' });
  window.addView(late);
  late.setBounds({ x: 0, y: 650, width: 100, height: 20 });
  late.setVisible(true);
  await late.page.load(desk.sites.first);
  const isBusy = read(late.page, `(${stayBusy})(2_000)`);
  late.page.focus();
  await setTimeout(700); // it has the focus by then, and cannot tell
  await xdotool('mousemove', '250', '160', 'click', '1'); // into the person's own field
  await isBusy;
  await until(() => own.isFocused, 'the true owner');
  await typeAtOnce(own, watched);
});

test('a menu and a box stay open while a viewer works, and keep the keyboard', async () => {
  const { window, own, watched } = await open();
  const chosen: string[] = [];
  const menu = run.host.createMenu(['one', 'two'].map((label) => ({ label, run: () => void chosen.push(label) })));
  menu.popup(window, { x: 300, y: 300 });
  await setTimeout(500);
  await xdotool('key', 'Down');
  await write(watched, 'menu');
  await xdotool('key', 'Down');
  await write(watched, 'menu');
  await xdotool('key', 'Return');
  await until(() => chosen.length > 0, 'the choice');
  assert.deepEqual(chosen, ['two']);

  const box = {
    type: 'question',
    message: 'Really?',
    buttons: ['Yes', 'No'],
    defaultButton: 0,
    cancelButton: 1,
  } as const;
  const answer = run.host.dialogs.messageBox(box, window);
  await setTimeout(1_000);
  await write(watched, 'box');
  await xdotool('key', 'Tab');
  await write(watched, 'box');
  await xdotool('key', 'Return');
  assert.equal((await answer)?.button, 1);

  assert.equal(await read(watched, 'field.value'), 'menumenuboxbox');
  await read(watched, 'field.value = ""');
  await takesKeys(own);
  await typeAtOnce(own, watched);
});

for (const way of ['hide', 'minimize'] as const) {
  test(`after "${way}" a viewer works on, the window stays away, and the keyboard is the person's when it is back`, async () => {
    const { window, own, watched } = await open();
    window[way]();
    await until(() => !window.isFocused && (window.isMinimized || !window.isVisible), 'the window to go');
    let focusings = 0;
    window.onFocused(() => focusings++);

    await write(watched, 'old');
    await watched.remote.send([{ type: 'edit', command: 'selectAll' }]);
    await watched.remote.send([{ type: 'text', text: 'new' }]);
    assert.equal(await watched.remote.send([{ type: 'text', text: 'late' }], () => false), false);
    await watched.remote.send([{ type: 'mouseWheel', x: 20, y: 20, deltaX: 0, deltaY: -120 }]);
    await until(() => read(watched, 'scrollY > 0'), 'the wheel');
    assert.deepEqual([await read(watched, 'field.value'), await read(own, 'field.value'), focusings], ['new', '', 0]);

    await show(window);
    await takesKeys(own);
  });
}
