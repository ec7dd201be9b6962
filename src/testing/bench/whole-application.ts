// The application as a whole beside the same browser by itself, on the same pages and in the same minute.
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { findBrowser } from '../../host/browser/find-browser';
import { startPrivateDesktop, until } from '../desk/private-desktop';
import { testService } from '../fixtures/test-views';
import type { Figure } from './figure';
import { measureCpu, memoryMiB, processTree } from './processes';

const root = resolve(import.meta.dirname, '../../..');
const STARTS = 5;
const SERVICES = 10;
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

type Desktop = Awaited<ReturnType<typeof startPrivateDesktop>>;

/** Still pages, each of a site of its own: every address of the loopback network counts as another one. */
async function startSites() {
  let loads = 0;
  const server = createServer(({ url }, response) => {
    if (url === '/') loads++;
    response.writeHead(200, { 'Content-Type': 'text/html' }).end('<!doctype html><title>Chat</title><h1>Hello</h1>');
  });
  await new Promise<void>((listening) => server.listen(0, '0.0.0.0', listening));
  const { port } = server.address() as AddressInfo;
  return {
    urls: Array.from({ length: SERVICES }, (_, index) => `http://127.0.0.${index + 2}:${port}/`),
    /** Until every page has been loaded once more. */
    async allLoaded() {
      await until(() => loads >= SERVICES, 'all pages', 90_000);
      loads = 0;
    },
    async stop() {
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
    },
  };
}

async function end(child: ChildProcess) {
  const isOver = new Promise((done) => child.once('exit', done));
  child.kill('SIGTERM');
  await isOver;
}

function openApplication(desktop: Desktop) {
  const settingsFolder = join(desktop.folder, 'settings');
  const userData = join(settingsFolder, 'Halvana');
  const log = join(userData, 'logs/main.log');
  const logText = () => (existsSync(log) ? readFileSync(log, 'utf8') : '');
  const start = async () => {
    const seen = logText().length;
    const child = spawn(process.execPath, [join(root, 'dist/core/start.js')], {
      env: { ...desktop.environment, XDG_CONFIG_HOME: settingsFolder, HV_E2E: '1' },
      stdio: 'ignore',
    });
    const shown = await until(() => /"window_shown_ms":(\d+)/.exec(logText().slice(seen)), 'the main window', 60_000);
    return { child, shownAfterMs: Number(shown[1]) };
  };
  return { userData, start };
}

/** The browser by itself. Each page tells the server when it is painted. */
async function openBrowser(desktop: Desktop, uiFolder: string, standInCore: string) {
  let painted: (at: number) => void = () => {};
  const tellPaint = `<script>new PerformanceObserver((list) => list.getEntriesByName('first-contentful-paint')
    .forEach((paint) => fetch('/painted?' + (performance.timeOrigin + paint.startTime)))).observe({type: 'paint', buffered: true})</script>`;
  const server = createServer((request, response) => {
    const url = new URL(request.url ?? '/', 'http://localhost');
    if (url.pathname === '/painted') painted(Number(url.search.slice(1)));
    const file = join(uiFolder, url.pathname === '/' ? 'index.html' : url.pathname);
    if (!existsSync(file)) return response.writeHead(204).end();
    if (url.pathname !== '/') {
      const type = file.endsWith('.css') ? 'text/css' : file.endsWith('.js') ? 'text/javascript' : 'font/woff2';
      return response.writeHead(200, { 'Content-Type': type }).end(readFileSync(file));
    }
    const page = readFileSync(file, 'utf8').replace('<head>', `<head>${tellPaint}<script>${standInCore}</script>`);
    return response.writeHead(200, { 'Content-Type': 'text/html' }).end(page);
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const uiAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

  const spawnBrowser = (...pages: string[]) =>
    spawn(
      findBrowser({ platform: process.platform, environment: process.env }).file,
      [
        ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
        `--user-data-dir=${join(desktop.folder, 'browser')}`,
        '--no-first-run',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--disable-session-crashed-bubble',
        ...pages,
      ],
      { env: desktop.environment, stdio: 'ignore' },
    );
  return {
    async startWithUi() {
      const startedAt = Date.now();
      const paintedAt = new Promise<number>((done) => {
        painted = done;
      });
      const child = spawnBrowser(`--app=${uiAddress}`);
      return { child, shownAfterMs: (await paintedAt) - startedAt };
    },
    startWithTabs: (pages: string[]) => spawnBrowser(...pages),
    async stop() {
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
    },
  };
}

export async function measureWholeApplication(uiFolder: string, standInCore: string): Promise<Figure[]> {
  const desktop = await startPrivateDesktop();
  await desktop.startScreen();
  const sites = await startSites();
  const application = openApplication(desktop);
  const browser = await openBrowser(desktop, uiFolder, standInCore);
  try {
    const ours: number[] = [];
    const theirs: number[] = [];
    for (let count = 0; count <= STARTS; count++) {
      const app = await application.start();
      await end(app.child);
      const plain = await browser.startWithUi();
      await end(plain.child);
      if (count === 0) continue; // the first start of a profile does more
      ours.push(app.shownAfterMs);
      theirs.push(plain.shownAfterMs);
    }

    const services = sites.urls.map((url, index) =>
      testService(`custom-00000${index.toString(16)}`, { type: 'custom', url }),
    );
    mkdirSync(application.userData, { recursive: true });
    writeFileSync(join(application.userData, 'services.json'), JSON.stringify({ version: 1, services }));
    const app = await application.start();
    await sites.allLoaded();
    await pause(10_000);
    const appMemory = memoryMiB(processTree(app.child.pid!));
    const appCpu = await measureCpu(app.child.pid!, 15);
    await end(app.child);

    const tabs = browser.startWithTabs(sites.urls);
    await sites.allLoaded();
    await pause(10_000);
    const tabsMemory = memoryMiB(processTree(tabs.pid!));
    const tabsCpu = await measureCpu(tabs.pid!, 15);
    await end(tabs);

    return [
      { name: 'start to a painted window', unit: 'ms', ours: median(ours), browsers: median(theirs), aim: '1.5 times' },
      {
        name: `memory with ${SERVICES} services`,
        unit: 'MiB',
        ours: appMemory,
        browsers: tabsMemory,
        aim: '1.25 times',
      },
      { name: 'processor when idle', unit: '% of a core', ours: appCpu, browsers: tabsCpu, aim: '1 % more' },
    ];
  } finally {
    await browser.stop();
    await sites.stop();
    await desktop.stop();
  }
}
