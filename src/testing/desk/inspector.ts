// Lets Playwright into the running application's browser, through a second connection of the DevTools protocol.
// The application knows nothing of it: only the program that it takes for its browser is another. When the system bus says
// that the computer goes to sleep, the browser closes this connection, and a test has lost its pages; the application's own
// is a pipe and stays.
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { WebSocket } from 'ws';
import { findBrowser } from '../../host/browser/process/find-browser';
import { until } from './private-desktop';

export type Inspector = Awaited<ReturnType<typeof attachInspector>>;

/** The value for `HV_BROWSER`: the installed browser, which also listens on a port of this computer. */
export function writeOpenBrowser(folder: string, switches: readonly string[]): string {
  const { file } = findBrowser({ platform: process.platform, environment: process.env });
  const wrapper = join(folder, 'open-browser');
  writeFileSync(wrapper, `#!/bin/sh\nexec '${file}' --remote-debugging-port=0 ${switches.join(' ')} "$@"\n`, {
    mode: 0o755,
  });
  return wrapper;
}

export const portFileOf = (userData: string) => join(userData, 'browser/DevToolsActivePort');

/** Playwright knows only plain pages. And it would answer the questions that pages put to the core. */
function disguise(text: string): object | null {
  const message = JSON.parse(text);
  if (message.method === 'Page.javascriptDialogOpening') return null;
  const target = message.params?.targetInfo ?? message.result?.targetInfo;
  if (['webview', 'other', 'app'].includes(target?.type)) target.type = 'page';
  return message;
}

async function connect(userData: string) {
  const portFile = portFileOf(userData);
  await until(() => existsSync(portFile), "the browser's port");
  const [port, path] = readFileSync(portFile, 'utf8').split('\n');
  // One message a turn: Playwright misses events that come in the same turn as the answer before them.
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, { allowSynchronousEvents: false, maxPayload: 0 });
  await once(socket, 'open');
  const transport = {
    send: (message: object) => socket.send(JSON.stringify(message)),
    close: () => socket.close(),
    onmessage: undefined as ((message: object) => void) | undefined,
    onclose: undefined as (() => void) | undefined,
  };
  socket.on('message', (data) => {
    const message = disguise(String(data));
    if (message) transport.onmessage?.(message);
  });
  socket.on('error', () => {}); // a killed browser; `close` follows
  socket.on('close', () => transport.onclose?.());
  return chromium.connectOverCDP(transport, { noDefaults: true });
}

/** Runs in the shell page. The moment at which a document began tells it from all others. */
async function askStartOfView(partition: string): Promise<number | undefined> {
  type View = Element & { executeScript(script: { code: string }): Promise<number[]> };
  const view = document.querySelector<View>(`controlledframe[partition="${partition}"]`);
  return (await view?.executeScript({ code: 'performance.timeOrigin' }))?.[0];
}

/** A page that loads, or that waits for an answer of the core, may not answer at all. */
const orNothing = <T>(answer: Promise<T> | undefined) =>
  Promise.race([answer?.catch(() => undefined), new Promise<undefined>((giveUp) => setTimeout(giveUp, 5_000))]);

export async function attachInspector(userData: string) {
  const browser = await connect(userData);
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  const pageAt = (address: RegExp) => pages().find((page) => address.test(page.url()));

  async function findPageOf(serviceId: string): Promise<Page | undefined> {
    const start = await orNothing(pageAt(/^isolated-app:/)?.evaluate(askStartOfView, `persist:svc-${serviceId}`));
    if (start === undefined) return undefined;
    const loaded = pages().filter((page) => page.url().startsWith('http'));
    const starts = await Promise.all(loaded.map((page) => orNothing(page.evaluate(() => performance.timeOrigin))));
    return loaded[starts.indexOf(start)];
  }

  return {
    pages,
    ui: await until(() => pageAt(/^https:\/\/hv\./), "the window's page"),
    pageOf: (serviceId: string) => until(() => findPageOf(serviceId), `the page of ${serviceId}`),
  };
}
