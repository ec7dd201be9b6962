// Pages that an extension opens by itself: one that came with the system, or from a company, says hello at the first start.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { findInFiles } from '../../../testing/desk/find-in-files';
import { watchScreen } from '../../../testing/desk/watch-screen';
import { openView, until } from '../../../testing/host-contract/desk';
import { createContractDesk, startRealDesk } from '../../../testing/host-contract/real-desk';

const HELLO = 0xff00ff;
const SITE = 0x00ff00;
const ROUNDS = 6;

/** As soon as its page is closed, it opens another one, so that some come while the application's window does. */
const WORKER = `let closed = 0;
const windows = [() => chrome.windows.create({ url: 'hello.html', type: 'popup' }), () => chrome.tabs.create({ url: 'hello.html' })];
const hello = () => windows[closed % 2]().catch(() => setTimeout(hello, 20)); // a tab needs some window to be there
chrome.runtime.onInstalled.addListener(hello);
chrome.tabs.onRemoved.addListener(() => {
  chrome.storage.local.set({ closed: 'closed ' + ++closed });
  if (closed < ${ROUNDS}) hello();
});`;
const FILES = {
  'manifest.json': JSON.stringify({
    manifest_version: 3,
    name: 'Hello',
    version: '1',
    permissions: ['storage'],
    background: { service_worker: 'worker.js' },
  }),
  'worker.js': WORKER,
  'hello.html': '<!doctype html><title>Hello</title><body style="background: #f0f">',
};

test('what an extension opens goes at once, and is never taken for the application', async () => {
  const desk = await startRealDesk((_, response) => {
    response.writeHead(200, { 'Content-Type': 'text/html' }).end('<!doctype html><body style="background: #0f0">');
    return true;
  });
  onTestFinished(desk.stop);
  const extension = join(desk.appFolder, 'extension');
  mkdirSync(extension);
  for (const [name, text] of Object.entries(FILES)) writeFileSync(join(extension, name), text);
  const userData = join(desk.appFolder, 'user-data');
  const { host, end } = await desk.start(userData, { 'load-extension': extension });
  onTestFinished(async () => void (await end()));

  const { page, close } = openView(createContractDesk(desk, host), 'persist:tests');
  await page.load(desk.sites.first);
  const notes = join(userData, 'browser/Default/Local Extension Settings');
  await until(() => findInFiles(notes, [`closed ${ROUNDS}`]).length > 0, 'the last page of the extension');
  const screen = await watchScreen(desk.environment);
  onTestFinished(screen.stop);
  await until(async () => (await screen.count(SITE)) > 300_000 && (await screen.count(HELLO)) === 0, 'the application');
  close();
});
