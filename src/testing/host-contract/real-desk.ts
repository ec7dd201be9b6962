// The real desktop for tests: a screen that nobody sees, two sites on this computer, and a built application whose
// service pages have a first script that does what the test says.
import { copyFileSync, mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Host, Page } from '../../host/api';
import { createHost } from '../../host/host';
import { hasProgram, startPrivateDesktop } from '../desk/private-desktop';
import type { ContractDesk, PageActor } from './desk';

const root = join(import.meta.dirname, '../../..');

const FIRST_SCRIPT = `
const received = [];
const keep = (name) => pageHost.onMessage(name, (payload) => received.push({ name, payload }));
keep('push');
const doIt = {
  message: (name, words) => pageHost.send(name, words),
  request: (name, words) => pageHost.request(name, words),
  question: (name, words) => pageHost.ask(name, words),
  flood: (name, [count]) => { for (let sent = 0; sent < count; sent++) pageHost.send(name, [sent]); },
  received: (name) => received.filter((sent) => sent.name === name).map(({ payload }) => payload),
};
pageHost.onMessage('act', async ({ id, kind, name, words }) => {
  try {
    pageHost.send('acted', [id, true, await doIt[kind](name, words)]);
  } catch (error) {
    pageHost.send('acted', [id, false, error.message]);
  }
});`;

export type Answer = (request: IncomingMessage, response: ServerResponse) => boolean;

/** `answer` serves what a test needs beyond the pages of the contract. */
export async function startRealDesk(answer: Answer = () => false) {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen();
  if (hasProgram('openbox')) desktop.start('openbox', []);
  const appFolder = mkdtempSync(join(tmpdir(), 'halvana-app-'));
  const scripts = join(appFolder, 'dist/page-scripts');
  mkdirSync(scripts, { recursive: true });
  copyFileSync(join(root, 'package.json'), join(appFolder, 'package.json'));
  for (const name of ['host', 'key-hold']) symlinkSync(join(root, 'dist', name), join(appFolder, 'dist', name));
  for (const name of ['service-page', 'popup-page', 'main-window']) {
    writeFileSync(join(scripts, `${name}.js`), FIRST_SCRIPT);
  }

  const server = createServer((request, response) => {
    if (answer(request, response)) return;
    const name = (request.url ?? '/').slice(1) || 'home';
    response.writeHead(200, { 'Content-Type': 'text/html' }).end(`<!doctype html><title>${name}</title>${name}`);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const errors: unknown[] = [];

  return {
    appFolder,
    environment: desktop.environment,
    errors,
    sites: { first: `http://localhost:${port}`, second: `http://127.0.0.1:${port}` },
    /** Starts the application; `end` closes it in order. */
    async start(userDataFolder = join(appFolder, 'user-data'), switches: Record<string, string | undefined> = {}) {
      let finish = (_status: number) => {};
      const ended = new Promise<number>((resolve) => {
        finish = resolve;
      });
      const host = createHost({
        appFolder,
        userDataFolder,
        environment: desktop.environment,
        report: (error) => errors.push(error),
        endProcess: finish,
      });
      host.app.onAllWindowsClosed(() => {});
      for (const [name, value] of Object.entries(switches)) host.app.setBrowserSwitch(name, value);
      await host.app.ready();
      const end = () => {
        host.app.quit();
        return ended;
      };
      return { host, end, ended };
    },
    async stop() {
      server.closeAllConnections();
      server.close();
      await desktop.stop();
      await rm(appFolder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}
export type RealDesk = Awaited<ReturnType<typeof startRealDesk>>;

export function createContractDesk({ sites }: RealDesk, host: Host): ContractDesk {
  let lastId = 0;

  function act(page: Page): PageActor {
    const tell =
      (kind: 'message' | 'request' | 'question' | 'received') =>
      (name: string, ...words: unknown[]) =>
        new Promise<never>((resolve, reject) => {
          const id = ++lastId;
          const end = page.onMessage('acted', ({ arguments: [answered, isFine, value] }) => {
            if (answered !== id) return;
            end();
            if (isFine) resolve(value as never);
            else reject(new Error(String(value)));
          });
          page.send('act', { id, kind, name, words });
        });
    const run = (code: string) => page.mainFrame!.run(`${code}; 0`);
    return {
      navigate: (address) => run(`location.href = ${JSON.stringify(address)}`),
      pushAddress: (address) => run(`history.pushState({}, '', ${JSON.stringify(address)})`),
      async openWindow(address) {
        await run(`document.onmousedown = () => { window.popup = open(${JSON.stringify(address)}) }`);
        await click(page, 5, 5);
      },
      message: tell('message'),
      request: tell('request'),
      question: tell('question'),
      received: tell('received'),
      setTitle: (title) => run(`document.title = ${JSON.stringify(title)}`),
    };
  }
  return { host, sites, brokenAddress: 'http://nowhere.invalid/', act };
}

export async function click(page: Page, x: number, y: number, button: 'left' | 'right' = 'left'): Promise<void> {
  await page.sendInput({ type: 'mouseMove', x, y });
  await page.sendInput({ type: 'mouseDown', x, y, button, clickCount: 1 });
  await page.sendInput({ type: 'mouseUp', x, y, button, clickCount: 1 });
}
