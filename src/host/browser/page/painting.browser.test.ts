import assert from 'node:assert/strict';
import { afterAll, afterEach, beforeAll, test } from 'vitest';
import { openView, until } from '../../../testing/host-contract/desk';
import { createContractDesk, type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';
import type { Page, Window } from '../../api';

let desk: RealDesk;
let run: Awaited<ReturnType<RealDesk['start']>>;

beforeAll(async () => {
  desk = await startRealDesk();
  run = await desk.start();
});
afterAll(async () => {
  await run?.end();
  await desk?.stop();
});
afterEach(async () => {
  for (const window of run.host.app.windows()) {
    if (window.isMinimized) await restore(window);
    window.destroy();
  }
});

const read = (page: Page, code: string) => page.mainFrame!.run(code);
const rests = (page: Page) => until(() => read(page, 'document.hidden'), 'the rest');
async function paints(page: Page) {
  await read(page, 'window.drawn = 0; (function draw() { if (++drawn < 10) requestAnimationFrame(draw) })()');
  await until(() => read(page, 'drawn >= 10'), 'ten frames');
}
async function minimize(window: Window) {
  window.minimize();
  await until(() => window.isMinimized, 'the minimized window');
}
async function restore(window: Window) {
  window.show();
  await until(() => !window.isMinimized, 'the restored window');
}
async function open() {
  const made = openView(createContractDesk(desk, run.host), 'persist:tests');
  await made.page.load(desk.sites.first);
  await until(() => made.window.isFocused, 'the window in front');
  return made;
}

const ways: Array<[name: string, leave: (window: Window) => unknown]> = [
  ['hidden', (window) => window.hide()],
  ['minimized', minimize],
];
for (const [name, leave] of ways) {
  test(`a view paints while it is held, also in a ${name} window, and takes no focus for that`, async () => {
    const { window, view, page } = await open();
    view.setVisible(false);
    await rests(page);
    await leave(window);
    await until(() => !window.isFocused, 'the window without focus');
    let focusings = 0;
    window.onFocused(() => focusings++);
    page.onFocused(() => focusings++);

    const release = view.holdRealSize();
    await paints(page);
    await page.load(desk.sites.second); // in another process
    await paints(page);
    assert.equal(await page.insertText('for whoever has the focus'), false);
    assert.deepEqual([focusings, window.isFocused], [0, false]);

    release();
    await rests(page);
  });
}

test('a held page that comes back with its window has the keyboard again', async () => {
  const { window, view, page } = await open();
  page.focus();
  await until(() => read(page, 'document.hasFocus()'), 'the focus');
  view.holdRealSize();
  await minimize(window);
  await paints(page);
  await until(() => !page.isFocused, 'the news that the focus has gone'); // a busy desktop tells it late
  await restore(window);
  await until(() => page.isFocused, 'the focus');
});

test('a long hold lets the page rest in a minimized window', async () => {
  const { window, view, page } = await open();
  view.setVisible(false);
  view.holdRealSize({ restsWhenMinimized: true });
  await paints(page);
  await minimize(window);
  await rests(page);
  assert.equal(await read(page, 'document.hasFocus()'), false);
});
