// What a hidden view does must not reach the person who types in another one.
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { openView } from '../../../testing/host-contract/desk';
import { createContractDesk, startRealDesk } from '../../../testing/host-contract/real-desk';

const TEXT = 'the quick brown fox jumps over the lazy dog 0123456789 '.repeat(2);
const OPEN_SOCKETS = `Promise.all([1, 2, 3].map(() => new Promise((done) => {
  new WebSocket('/socket').onerror = () => done(0);
})))`;

test('no key is lost while a hidden view loads pages, asks the core and opens sockets', async () => {
  let sockets = 0;
  const desk = await startRealDesk(({ url }) => {
    if (url === '/socket') sockets++;
    return false;
  });
  const run = await desk.start();
  onTestFinished(async () => {
    await run.end();
    await desk.stop();
  });
  const contractDesk = createContractDesk(desk, run.host);
  const { window, page } = openView(contractDesk, 'persist:shown');
  const hidden = run.host.createView({ partition: 'persist:hidden', firstScript: 'service-page' });
  window.addView(hidden);
  await Promise.all([page.load(desk.sites.first), hidden.page.load(desk.sites.second)]);
  const read = (code: string) => page.mainFrame!.run(code);
  await read(`document.body.innerHTML = '<textarea></textarea>'; window.box = document.body.firstChild; 0`);
  await expect.poll(() => window.isFocused).toBe(true);
  await expect
    .poll(() => {
      page.focus();
      return read('box.focus(); document.hasFocus()');
    })
    .toBe(true);
  const type = (text: string) =>
    promisify(execFile)('xdotool', ['type', '--delay', '30', text], { env: desk.environment });
  await expect.poll(() => type('x').then(() => read('box.value'))).toMatch(/x$/);
  await type('.');
  await expect.poll(() => read('box.value')).toMatch(/\.$/);
  await read(`box.value = ''; window.blurs = 0; addEventListener('blur', () => blurs++)`);

  let isTyping = true;
  const typing = type(TEXT).finally(() => (isTyping = false));
  let loads = 0;
  for (; isTyping || loads < 2; loads++) {
    await hidden.page.load(loads % 2 ? desk.sites.second : desk.sites.first);
    await contractDesk.act(hidden.page).question('anything');
    await hidden.page.mainFrame!.run(OPEN_SOCKETS);
  }
  await typing;
  expect([await read('blurs'), sockets]).toEqual([0, loads * 3]);
  await expect.poll(() => read('box.value')).toBe(TEXT);
});
