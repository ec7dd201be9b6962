// The service views on a real screen, with two sites on this computer. The tests share one run of the browser and build
// on each other.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { until } from '../../../testing/desk/private-desktop';
import { openManager, startMessages } from '../../../testing/fixtures/test-manager';
import { startSite, type TestSite } from '../../../testing/fixtures/test-sites';
import { testDefinition, testService } from '../../../testing/fixtures/test-views';
import { type RealDesk, startRealDesk } from '../../../testing/host-contract/real-desk';
import { systemTimers } from '../../base/timing/timers';
import type { FeatureHook } from './hooks/feature-hook';

// What a person clicks in the first site, from top to bottom.
const BUTTONS = {
  popup: `void window.open('/popup')`,
  outside: `Object.assign(document.createElement('a'), { href: document.body.dataset.other }).click()`,
  detour: `window.open('about:blank').location = document.body.dataset.other`,
  download: `Object.assign(document.createElement('a'), { href: '/file', download: '' }).click()`,
  fullscreen: `document.documentElement.requestFullscreen()`,
  microphone: `navigator.mediaDevices.getUserMedia({ audio: true }).then(() => (document.title = 'heard'), (error) => (document.title = error.name))`,
  dialog: `window.dispatchEvent(new Event('ask'))`,
};
const BUTTON_HEIGHT = 60;
/** Below the buttons. */
const LINK = `<a href="/linked" style="display:block;height:${BUTTON_HEIGHT}px">link</a>`;

/** The window's own page draws on and on, as it does while it animates something. */
const WINDOW_PAGE = `data:text/html,<style>@keyframes turn{to{rotate:1turn}}i{display:block;width:9px;height:9px;background:red;
  animation:turn 1s linear infinite}</style><i></i>`;

/** Stands in for the application's own first script, which has tests of its own. */
const SERVICE_SCRIPT = `
  const entries = pageHost.ask('svc:session-restore', [location.origin]);
  for (const [key, value] of entries ?? []) sessionStorage.setItem(key, value);
  addEventListener('ask', () => {
    document.title = 'answer: ' + pageHost.ask('svc:dialog-show', ['confirm', 'Sure?']);
  });
`;

let desk: RealDesk;
let application: Awaited<ReturnType<RealDesk['start']>>;
let first: TestSite;
let second: TestSite;
let views: ReturnType<typeof openManager>;
let isRouteBroken = true;
const asked: string[][] = [];
const downloads: Array<ReturnType<typeof views.manager.downloadOrigin>> = [];

const network: FeatureHook = {
  name: 'network',
  onSession({ instance }) {
    if (instance.id === 'd' && isRouteBroken) throw new Error('no route');
  },
};

beforeAll(async () => {
  const buttons = Object.values(BUTTONS).map((code) => `<button onclick="${code}">${code}</button>`);
  [first, second] = await Promise.all([
    startSite('first', [...buttons, LINK].join('')),
    startSite('second', 'needle needle', '127.0.0.1'),
  ]);
  desk = await startRealDesk();
  writeFileSync(join(desk.appFolder, 'dist/page-scripts/service-page.js'), SERVICE_SCRIPT);
  application = await desk.start(undefined, { 'use-fake-device-for-media-stream': undefined });
  const { host } = application;

  const site = (id: string, { url }: TestSite) => testService(id, { url });
  views = openManager(
    host,
    {
      services: [site('a', first), site('b', second), site('c', first), site('d', second)],
      definitions: [testDefinition({ allowedHosts: [] })],
      overrides: { e2e: true },
      settings: { hibernation: { enabled: true, afterMinutes: 5 } },
      hooks: [network],
      deps: {
        askMedia: async (_service, kinds) => {
          asked.push([...kinds]);
          return true;
        },
        downloads: {
          attach: (session) =>
            session.downloadStarted(({ download, page }) => {
              downloads.push(views.manager.downloadOrigin(page));
              download.cancel();
            }),
        },
      },
    },
    systemTimers,
    Date.now,
  );
  startMessages(host, views);
  await views.window.page?.load(WINDOW_PAGE);
});

afterAll(async () => {
  await application?.end();
  await desk?.stop();
  await Promise.all([first?.stop(), second?.stop()]);
});

/** A test machine may be slow. */
const soon = <T>(ask: () => T | Promise<T>, what: string) => until(ask, what, 20_000);
const run = <T>(id: string, code: string) => views.pageOf(id).mainFrame?.run(code) as Promise<T>;
const ready = (id: string) =>
  soon(() => views.status(id) === 'ready' && !views.pageOf(id).isLoadingMainFrame, `service ${id}`);
async function open(id: string) {
  views.manager.activate(id);
  await ready(id);
}

/** Presses one of the first site's buttons, as the person would: input that the host itself sends is a viewer's. */
async function click(target: keyof typeof BUTTONS | 'link', button: 'left' | 'middle' = 'left') {
  const { debugger: browser } = views.pageOf('a');
  if (!browser.isAttached) await browser.attach('1.3');
  const y = ([...Object.keys(BUTTONS), 'link'].indexOf(target) + 0.5) * BUTTON_HEIGHT;
  for (const type of ['mousePressed', 'mouseReleased']) {
    const event = { type, x: 50, y, button, clickCount: 1 };
    browser.send('Input.dispatchMouseEvent', event).catch(() => {}); // answered when the page has dealt with it
  }
}

test('services on the same site have sign-ins of their own', async () => {
  for (const id of ['a', 'b', 'c']) await open(id);
  assert.deepEqual(first.cookies, [undefined, undefined]);
  for (const [id, visitor] of [
    ['a', 'first-1'],
    ['c', 'first-2'],
  ] as const) {
    views.manager.reload(id);
    await soon(() => first.cookies.at(-1)?.includes(visitor), `the cookie of ${id}`);
    await ready(id);
  }
});

test('nothing that hides a page loads it again or stops it', async () => {
  const { manager, gate } = views;
  await open('a');
  const loads = first.loads.length;
  let last = await run<number>('a', 'ticks');
  const steps: Array<[string, () => unknown]> = [
    ['another service', () => open('b')],
    ['a remote viewer', () => manager.remote.holdLive('a')()],
    ['the same service again', () => open('a')],
    ['a dialog of the application', () => manager.setOverlay(true, 'blur')],
    ['its end', () => manager.setOverlay(false)],
    ['the lock', () => manager.setLocked(true)],
    ['its end', () => manager.setLocked(false)],
    ['the privacy screen', () => gate((gates) => (gates.privacy = true))],
    ['its end', () => gate((gates) => (gates.privacy = false))],
  ];
  for (const [name, step] of steps) {
    await step();
    await soon(async () => (await run<number>('a', 'ticks')) > last + 5, `a page that goes on behind ${name}`);
    last = await run<number>('a', 'ticks');
  }
  assert.equal(first.loads.length, loads);
  assert.ok(views.isShown('a'));
});

test('only a click opens a popup, which shares the sign-in, or leads to another site', async () => {
  await run('a', `document.body.dataset.other = '${second.url}'`);
  await open('a');
  await run('a', BUTTONS.popup);
  await new Promise((resolve) => setTimeout(resolve, 300));
  assert.ok(!first.loads.includes('/popup'));
  const findPopup = () => application.host.app.windows().find(({ kind }) => kind === 'popup');
  await click('link', 'middle');
  await soon(() => findPopup()?.page?.url.endsWith('/linked'), 'the link in a window of its own');
  findPopup()?.close();
  views.window.focus();
  await soon(() => views.window.isFocused, 'the window behind it');
  await click('popup');
  await soon(() => first.loads.includes('/popup'), 'the popup');
  assert.match(first.cookies[first.loads.indexOf('/popup')] ?? '', /first-1/);
  const popup = await soon(findPopup, 'its window');
  assert.deepEqual(views.manager.serviceForSender(popup.page!), { id: 'a', kind: 'popup' });
  await soon(() => popup.isFocused && popup.page?.url.endsWith('/popup'), 'its page');
  popup.setMinimumSize({ width: 360, height: 5_000 });
  assert.ok(popup.bounds.height < views.window.bounds.height); // no scrolling reaches what lies outside
  popup.close();
  views.window.focus();
  await soon(() => views.window.isFocused, 'the window behind it');
  assert.deepEqual(views.openedOutside, []);
  const loads = second.loads.length;
  for (const [index, way] of (['outside', 'detour'] as const).entries()) {
    await click(way);
    await soon(() => views.openedOutside.length > index, 'the other site');
  }
  assert.deepEqual([views.openedOutside, views.pageOf('a').url], [[second.url, second.url], first.url]);
  assert.equal(second.loads.length, loads);
  await soon(() => application.host.app.windows().length === 1, 'the end of the empty popup');

  // Such a link leaves its window no way to the page.
  await run('a', `document.querySelector('a').target = '_blank'`);
  await click('link');
  const apart = await soon(() => findPopup()?.page, 'the link in a new window');
  await soon(() => apart.url.endsWith('/linked'), 'its page');
  assert.equal(await apart.mainFrame?.run('opener === null'), true);
  findPopup()?.close();
  views.window.focus();
  await soon(() => views.window.isFocused, 'the window behind it');
});

test('what a page asks for is decided by what the person did', async () => {
  const { manager } = views;
  await click('microphone');
  await soon(() => run('a', `document.title === 'heard'`), 'the microphone');
  assert.deepEqual(asked, [['audio']]);
  await click('download');
  await soon(() => downloads.length > 0, 'the download');
  assert.deepEqual([downloads[0]?.visible, downloads[0]?.serviceId], [true, 'a']);

  await click('fullscreen');
  await soon(() => manager.debugInfo('a')?.htmlFullscreen, 'the full screen');
  assert.equal(manager.debugInfo('a')?.bounds.x, 0);
  manager.activate('b');
  await soon(() => !manager.debugInfo('a')?.htmlFullscreen, 'its end');
  await open('a'); // a page that rests learns of it with its next frame
  await soon(async () => !(await run('a', 'document.fullscreenElement')), 'its end in the page');
  await soon(() => manager.debugInfo('a')?.bounds.x === 200, 'its place beside the sidebar');
});

test('a page waits for the answer to its dialog, which goes with the page', async () => {
  const { manager } = views;
  await click('dialog');
  await soon(() => manager.debugInfo('a')?.dialogs === 1, 'the dialog');
  manager.activate('b');
  await soon(() => run('a', `document.title === 'answer: false'`), 'the answer');
});

test('without its network route a service asks for nothing, and it opens by itself when the route is back', async () => {
  const loads = second.loads.length;
  views.manager.sleep.wake('d');
  await soon(() => views.runtime.get('d')?.error?.kind === 'proxy', 'the error');
  assert.equal(second.loads.length, loads);
  isRouteBroken = false;
  await ready('d');
  assert.equal(second.loads.length, loads + 1);
});

test('an unused service falls asleep unless its page objects, and wakes where it was', async () => {
  const { manager, status } = views;
  const sleepSoon = (id: string) => {
    manager.testHooks?.age(id, 600_000);
    manager.testHooks?.sweep();
  };
  await open('a');
  await run('b', `onbeforeunload = () => 'unsaved'`);
  sleepSoon('b');
  await soon(() => manager.debugInfo('b')!.sleepBlockedUntil > Date.now(), 'the objection');
  await run('b', `onbeforeunload = null; sessionStorage.token = 'x'; history.pushState(null, '', '/chats/7')`);
  await soon(() => views.pageOf('b').url.endsWith('/7'), 'the new address');
  sleepSoon('b');
  await soon(() => status('b') === 'hibernated', 'sleep');
  await open('b');
  assert.deepEqual(await run('b', '[location.pathname, sessionStorage.token]'), ['/chats/7', 'x']);
});

test('pages that crash or hang come back', async () => {
  const { manager } = views;
  await open('a');
  const loads = () => second.loads.length;
  let before = loads();
  views.pageOf('b').endProcess();
  await soon(() => loads() > before, 'the crashed page');
  await ready('b');
  before = loads();
  run('b', 'for (;;);').catch(() => {});
  await soon(async () => {
    await manager.testHooks?.watchdogCheck('b', 500);
    return loads() > before;
  }, 'the page that hung');
  await ready('b');
});

test('automation works in a hidden page and gives it back', async () => {
  const { manager, isShown } = views;
  await open('b');
  await manager.automation.withLease('b', 5_000, async (page) => {
    const release = await manager.automation.acquireAutomation('b', {
      type: 'message.send',
      signal: new AbortController().signal,
      deadline: Date.now() + 60_000,
    });
    assert.equal(isShown('b'), false);
    await soon(async () => (await page.mainFrame?.run('document.visibilityState')) === 'visible', 'its frames');
    release();
  });
  assert.ok(isShown('b'));
});

test('pictures, search, zoom and history work in the page on screen', async () => {
  const { manager, findResults, pageOf } = views;
  const isPicture = (picture: string | null) => picture?.startsWith('data:image/jpeg');
  await open('b');
  await open('a');
  await soon(async () => {
    const picture = await manager.setOverlay(true, 'plain');
    await manager.setOverlay(false);
    return isPicture(picture);
  }, 'a picture behind a menu');
  await soon(async () => {
    manager.activate('b');
    manager.activate('a', { transition: true });
    const picture = await manager.switchTargetSnapshot();
    manager.switchDone();
    return isPicture(picture);
  }, 'a picture of the service that comes');
  await open('b');

  manager.find('needle');
  await soon(() => findResults.at(-1)?.matches === 2, 'both matches');
  manager.zoom('b', 'in');
  await soon(async () => (await run<number>('b', 'devicePixelRatio')) > 1, 'the zoom');
  await run('b', `history.pushState(null, '', '/next')`);
  await soon(() => pageOf('b').url.endsWith('/next'), 'the next address');
  manager.goBack('b');
  await soon(() => !pageOf('b').url.endsWith('/next'), 'the way back');
  manager.goForward('b');
  await soon(() => pageOf('b').url.endsWith('/next'), 'the way forward');
});
