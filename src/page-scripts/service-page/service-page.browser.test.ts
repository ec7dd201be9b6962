// Service pages in the real browser, with the application's own scripts in them and the core's checks behind them.
import assert from 'node:assert/strict';
import { cpSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { afterAll, beforeAll, test, vi } from 'vitest';
import type { Host } from '../../host/api';
import { createHost } from '../../host/host';
import { systemTimers } from '../../main/base/timing/timers';
import type { ServiceNotificationMessage } from '../../shared/services/page-message-schemas';
import { DEFAULT_SERVICE_APPEARANCE } from '../../shared/services/service-options';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import { openManager, startMessages } from '../../testing/fixtures/test-manager';
import { startSite, type TestSite } from '../../testing/fixtures/test-sites';
import { testDefinition, testService } from '../../testing/fixtures/test-views';

/**
 * Shown and closed notifications share one list, in the order in which they arrive. The tests tell
 * them apart by whether an entry has a title or a closed id.
 */
type Told = { from: string } & (ServiceNotificationMessage | { closed: string });

/**
 * One application serves all the tests, and they build on each other: several run code in the chat
 * page without opening it, because an earlier test left it open. Moving a test or running it alone
 * can therefore break it.
 */
let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
let host: Host;
let site: TestSite;
let views: ReturnType<typeof openManager>;
/**
 * The message handlers hold on to this very array, so tests empty it through its length.
 */
const told: Told[] = [];
/**
 * Collects what the host reports during the whole run. The last test compares it with an empty
 * list, so a fault in an earlier test also fails there.
 */
const faults: string[] = [];

/** Replaces all that it can reach by functions that keep what they are given and fail. Then it floods the core. */
const HOSTILE_PAGE = `<!doctype html><title>(7) Hostile</title><body><script>(() => {
  const heard = (window.heard = []);
  const { Notification, CustomEvent, Event, performance, setInterval, alert } = window;
  const { dispatchEvent } = EventTarget.prototype;
  const { apply, defineProperty, getOwnPropertyDescriptor, ownKeys } = Reflect;
  const types = ownKeys(window).filter((name) => /^[A-Z]/.test(String(name)) && window[name]?.prototype);
  const owners = [JSON, Reflect, Math, console, performance, ...types.flatMap((name) => [window[name].prototype, window[name]])];
  const targets = owners.flatMap((owner) => ownKeys(owner).map((key) => ({ owner, key })));
  for (let index = 0; index < targets.length; index++) {
    const { owner, key } = targets[index];
    if (key === 'constructor' || typeof getOwnPropertyDescriptor(owner, key)?.value !== 'function') continue;
    const value = function () { heard[heard.length] = arguments; throw 'spoilt'; };
    try { defineProperty(owner, key, { value }); } catch {}
  }
  const listen = { __proto__: null, get() { heard[heard.length] = [this]; } };
  for (let index = 0; index < 4; index++) {
    defineProperty(Object.prototype, ['detail', 'cancelable', 'apply', 'construct'][index], listen);
  }
  try { JSON.stringify(window); } catch {}
  window.heardBefore = heard.length; // that one
  const tell = (target, name, detail) => apply(dispatchEvent, target, [new CustomEvent(name, { __proto__: null, detail })]);
  tell(performance, 'hv:guards', 'forged-');
  window.count = 0;
  setInterval(() => {
    for (let times = 0; times < 50; times++) {
      count++;
      new Notification('spam ' + count);
      tell(performance, 'forged-notification-shown', { number: count, title: 'forged' });
      tell(window, 'hv:liveview-dialog', '{"kind":"alert"}');
      apply(dispatchEvent, window, [new Event('focus')]);
      location.href = 'spam:' + count;
      alert('spam');
    }
  }, 1);
})();</script>`;

/**
 * The user agent of the service called tab. Chat keeps the browser's own and serves as the
 * comparison.
 */
const FIREFOX = 'Mozilla/5.0 (X11; Linux x86_64; rv:146.0) Gecko/20100101 Firefox/146.0';
/**
 * The badge gives the first unread count. The last entry of firstSeen is the number of session
 * storage items at the moment the page's script runs, which the test about sleep needs. Focus and
 * blur are noted only when a script dispatched them, since the browser's own are trusted and would
 * blur the picture.
 */
const CHAT_PAGE = `
<nav class="p-client"><div class="p-channel_sidebar"><b class="c-mention_badge">2</b></div></nav>
<div id="side"></div>
<script>
  window.firstSeen = [document.visibilityState, Notification.permission, sessionStorage.length];
  window.events = [];
  for (const name of ['visibilitychange', 'webkitvisibilitychange']) document.addEventListener(name, () => events.push(name));
  for (const name of ['focus', 'blur']) window.addEventListener(name, (event) => event.isTrusted || events.push(name));
</script>`;

/** Shows each message that it gets, and brings the page to the one that was clicked. */
const NOTIFYING_WORKER = `
  self.onmessage = ({ data }) => {
    if (data === 'read') self.registration.getNotifications({ tag: 'Ana' }).then((old) => old.forEach((one) => one.close()));
    else self.registration.showNotification(data, { tag: data, body: Notification.permission, data: { chat: data } });
  };
  self.addEventListener('notificationclick', (event) => {
    event.notification.close();
    event.waitUntil((async () => {
      const [page] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
      await page.focus();
      page.postMessage([event instanceof NotificationEvent, event.notification.data.chat]);
    })());
  });`;
/**
 * Keyed by the exact path of the request. A path that is not here, such as /frame or /, gets no
 * answer from this table.
 */
const FILES: Record<string, [type: string, text: string]> = {
  '/hostile': ['text/html', HOSTILE_PAGE],
  '/notifying.js': ['text/javascript', NOTIFYING_WORKER],
};

// The order matters: the site's address goes into the services, the desktop's environment and
// folder go into the host, and the host must be ready before the manager opens its window.
beforeAll(async () => {
  site = await startSite('chat', CHAT_PAGE);
  // The result says whether the request was answered here.
  site.answerWith((request, response) => {
    const file = FILES[request.url ?? ''];
    if (file) response.writeHead(200, { 'Content-Type': file[0] }).end(file[1]);
    return file !== undefined;
  });
  desktop = await startPrivateDesktop();
  await desktop.startScreen();
  process.env['DISPLAY'] = desktop.environment['DISPLAY']; // for the browser, which inherits ours
  const appFolder = join(desktop.folder, 'app');
  const root = resolve(import.meta.dirname, '../../..');
  // The host is given a copy of the built files, so a change to the sources of what it loads from
  // there has no effect on these tests until the next build.
  for (const part of ['package.json', 'dist']) cpSync(join(root, part), join(appFolder, part), { recursive: true });
  host = createHost({
    appFolder,
    userDataFolder: join(desktop.folder, 'data'),
    environment: desktop.environment,
    // Kept as text, so that a failed comparison at the end prints something readable.
    report: (fault) => void faults.push(String(fault)),
  });
  await host.app.ready();
  // Chat and tab load the same page and differ in how it sees its visibility and its user agent.
  // That makes each the control for the other.
  views = openManager(
    host,
    {
      services: [
        testService('chat', { url: site.url }),
        testService('tab', {
          url: site.url,
          pageVisibility: 'browser',
          appearance: { ...DEFAULT_SERVICE_APPEARANCE, userAgent: FIREFOX },
        }),
        testService('hostile', { url: `${site.url}hostile` }),
      ],
      overrides: { e2e: true },
      settings: { hibernation: { enabled: true, afterMinutes: 5 } },
      definitions: [
        testDefinition({
          allowedHosts: [],
          unread: { kind: 'dom', id: 'slack', zeroStableMs: 0 },
          loginDetector: 'whatsapp',
        }),
      ],
    },
    systemTimers,
    Date.now,
  );
  // Stands in for the desktop's notifications: what a service shows or closes is just written
  // down, together with the service it came from.
  startMessages(host, views, {
    notifications: {
      fromService: (from, notification) => void told.push({ from, ...notification }),
      closeFromService: (from, closed) => void told.push({ from, closed }),
    },
  });
});

// The question marks let this run also when the setup failed before it had made everything.
afterAll(async () => {
  // Quitting ends in process.exit, which would take the test runner with it. The replacement does
  // nothing, and its first call is the sign that the application has finished.
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  host?.app.quit();
  await until(() => exit.mock.calls.length > 0, 'the end of the application', 10_000);
  // The desktop goes after the application, which still draws on its screen until then.
  await desktop?.stop();
  await site?.stop();
});

/**
 * Runs code in the page's main frame and gives its value, or what its promise resolves to. The
 * type is a bare claim that nothing checks. Without a main frame the result is undefined and no
 * promise, so a caller that chains on it needs a question mark.
 */
const run = <T>(id: string, code: string) => views.pageOf(id).mainFrame?.run(code) as Promise<T>;
/**
 * Undefined as long as nothing is known of the service, hence the question marks where it is read.
 */
const state = (id: string) => views.runtime.get(id);
/**
 * Ready alone would not do: a service that was loaded earlier can be ready while another one is
 * still on screen.
 */
async function open(id: string) {
  views.manager.activate(id);
  await until(() => views.status(id) === 'ready' && views.isShown(id), `service ${id}`, 20_000);
}
/**
 * Resolves when xdotool exits, whatever its exit code. Callers have to wait for the effect and not
 * trust the key press or click itself.
 */
const act = (...words: string[]) => new Promise((resolve) => desktop.start('xdotool', words).once('exit', resolve));

/** Presses the mouse in the page on screen. */
async function click() {
  // Clicks reach what is drawn, and that may still be the service that was open before.
  await until(() => run('chat', 'document.hasFocus()'), 'the focus');
  // A frame callback runs before its frame is painted. The second one therefore comes after the
  // first frame has had its turn.
  await run('chat', 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(0))))');
  // The page's bounds count from the window and the window's from the screen, while xdotool wants
  // screen coordinates. With a window at 100 and a page at 60 in it, the click lands at 100 + 60 +
  // 50 = 210 across.
  const { x, y } = views.manager.debugInfo('chat')!.bounds;
  const { x: left, y: top } = views.window.bounds;
  await act('mousemove', `${left + x + 50}`, `${top + y + 200}`, 'click', '1');
}

/** Chooses the first button of the page's dialog, once that has the keyboard. */
async function acceptDialog() {
  // Without debug information this is undefined, which equals neither 1 nor 0, so both waits go
  // on.
  const dialogs = () => views.manager.debugInfo('chat')?.dialogs;
  await until(() => dialogs() === 1, 'the dialog');
  // Presses Return again on each try until the dialog is gone, since a press that comes before the
  // dialog has the keyboard is lost.
  await until(() => act('key', 'Return').then(() => dialogs() === 0), 'the end of the dialog');
}

test('a page tells what is unread and who is signed in', async () => {
  await open('chat');
  // The 2 comes from the badge in the page, as its title has no number yet.
  await until(() => state('chat')?.unread === 2 && state('chat')?.loggedIn === true, 'the first report');
  // The badge still says 2, so a count of 12 can only come from the title.
  await run('chat', `document.title = '(12) Chat'`);
  await until(() => state('chat')?.unread === 12, 'the count in the title');
});

test('functions that are replaced read as the browser writes its own', async () => {
  // Gives the names whose source text differs from the native form, so a failure shows the
  // culprits. For alert the text must be exactly 'function alert() { [native code] }'. The
  // toString that does the reading is checked along with the rest.
  const read = `Object.entries({ open, alert, Notification, ...Object.fromEntries(['getUserMedia', 'getDisplayMedia']
    .map((name) => [name, navigator.mediaDevices[name]])), toString: Function.prototype.toString })
    .filter(([name, call]) => Function.prototype.toString.call(call) !== 'function ' + name + '() { [native code] }')
    .map(([name]) => name)`;
  assert.deepEqual(await run('chat', read), []);
});

test('a page shows notifications as if the browser did', async () => {
  const { manager } = views;
  await run(
    'chat',
    `
    const shown = (window.shown = []);
    const show = (title, options) => {
      const notification = new Notification(title, options);
      for (const name of ['show', 'click', 'close', 'error']) {
        notification.addEventListener(name, () => shown.push(name + ' ' + title));
      }
      return notification;
    };
    show('first', { body: 'one\\n\\ttwo', icon: '/face.png', tag: 'talk' });
    show('second', { tag: 'talk' }).onclick = () => shown.push('handled');
    show('x'.repeat(300)).close();
  `,
  );
  // Five, because the second notification has the tag of the first and so closes it, and the long
  // one is closed by the page: shown, closed, shown, shown, closed.
  await until(() => told.length === 5, 'all that the page said');
  const [first, closedFirst, second, long, closedLong] = told as Array<Record<string, unknown>>;
  const { id, ...content } = first!;
  // The line break and the tab in the body became one space, and the relative icon became a full
  // address.
  assert.deepEqual(content, {
    from: 'chat',
    title: 'first',
    body: 'one two',
    icon: `${site.url}face.png`,
    tag: 'talk',
    silent: false,
  });
  // The second is silent although the page did not ask for it, because it takes the place of one
  // with the same tag.
  assert.deepEqual([closedFirst?.['closed'], second?.['silent']], [id, true]);
  // The 300 letters are cut to 255 and an ellipsis, which makes the limit of 256.
  assert.deepEqual([long?.['title'], closedLong?.['closed']], [`${'x'.repeat(255)}…`, long?.['id']]);

  manager.deliverNotificationClick('chat', String(id)); // the person was faster than the page
  const heard = () => run<string[]>('chat', 'shown');
  await until(async () => (await heard()).includes('handled'), 'the click');
  // The click carried the id of the first, yet the second hears it, having replaced the first
  // under their tag. The first and the long one were gone before their show event could come, so
  // that is absent for both. The listener was added before onclick and runs before it.
  assert.deepEqual(await heard(), [
    'close first',
    'show second',
    `close ${'x'.repeat(300)}`,
    'click second',
    'handled',
  ]);
  // The three ways to ask for the permission must agree, or a page could take notifications for
  // blocked.
  assert.deepEqual(
    await run(
      'chat',
      `Promise.all([
      Notification.requestPermission(),
      navigator.permissions.query({ name: 'notifications' }).then(({ state }) => state),
      Notification.permission,
    ])`,
    ),
    ['granted', 'granted', 'granted'],
  );

  // Resolves with the frame's window once it has loaded, so that the code below runs against the
  // frame's own Notification.
  const frame = `new Promise((done) => {
    const frame = Object.assign(document.createElement('iframe'), { src: '/frame', onload: () => done(frame.contentWindow) });
    document.body.append(frame);
  })`;
  // A string within a string: the page passes the inner one to the frame's eval, which gives the
  // value of its last expression.
  const inFrame = `'const one = new Notification("framed"); [Notification.permission, one instanceof Notification]'`;
  assert.deepEqual(await run('chat', `${frame}.then((window) => window.eval(${inFrame}))`), ['granted', true]);
  await until(() => told.some((shown) => 'title' in shown && shown.title === 'framed'), "the frame's notification");
});

test('a service worker shows notifications and hears clicks, also on those that the page shows through it', async () => {
  // Drops what the earlier test left, so that the searches by title find this test's entries.
  told.length = 0;
  // Waits for the ready worker, since there is no active one to post to before. Ana and Budi are
  // shown by the worker, Citra by the page through the registration.
  await run(
    'chat',
    `navigator.serviceWorker.register('/notifying.js').then(() => navigator.serviceWorker.ready).then((registration) => {
      window.opened = [];
      navigator.serviceWorker.onmessage = ({ data }) => opened.push(data);
      registration.active.postMessage('Ana');
      registration.active.postMessage('Budi');
      return registration.showNotification('Citra', { data: { chat: 'Citra' }, actions: [{ action: 'a', title: 'A' }] });
    })`,
  );
  const shown = (title: string) => told.find((notification) => 'title' in notification && notification.title === title);
  await until(() => ['Ana', 'Budi', 'Citra'].every(shown), 'the notifications');
  // Spreading the entry into the expected value leaves only the service, body and tag to compare.
  // The body is the permission as the worker sees it.
  assert.deepEqual(shown('Ana'), { ...shown('Ana'), from: 'chat', body: 'granted', tag: 'Ana' });
  // Reads the id from the shown entry, so it may be called only after that notification has
  // arrived.
  const isClosed = (title: string) => {
    const { id } = shown(title) as { id: string };
    return told.some((notification) => 'closed' in notification && notification.closed === id);
  };

  // The worker looks up its notifications by the tag Ana, so this also tests that getNotifications
  // finds what was shown before.
  await run('chat', `navigator.serviceWorker.ready.then(({ active }) => active.postMessage('read'))`);
  await until(() => isClosed('Ana'), 'the one that was read');
  for (const title of ['Budi', 'Citra']) {
    // The next click waits until this one has closed its notification, which keeps the chats in a
    // known order.
    views.manager.deliverNotificationClick('chat', (shown(title) as { id: string }).id);
    await until(() => isClosed(title), `the click on ${title}`);
  }
  await until(async () => (await run<unknown[]>('chat', 'opened')).length === 2, 'the chats');
  // True means that the worker's event was a real NotificationEvent as far as instanceof can tell.
  assert.deepEqual(await run('chat', 'opened'), [
    [true, 'Budi'],
    [true, 'Citra'],
  ]);
});

test('a service that sees itself as a tab is told when people look at it', async () => {
  await open('tab');
  // Taking the events out with splice empties the list in the same step as it is read.
  const seen = () => run('tab', `[document.visibilityState, document.hidden, document.hasFocus(), events.splice(0)]`);
  await until(() => run('tab', 'document.hasFocus()'), 'the focus');
  // Cleared once the page has the focus, so that the events of arriving do not mix with those of
  // leaving.
  await run('tab', 'events.length = 0');
  await open('chat');
  await until(() => run('tab', 'document.hidden'), 'the change');
  const events = ['visibilitychange', 'webkitvisibilitychange', 'blur'];
  assert.deepEqual(await seen(), ['hidden', true, false, events]);
});

test('a hidden chat rests but takes itself for visible, and paints while it is leased', async () => {
  await open('chat');
  // Counts drawn frames. The leading void keeps the function's value out of the result.
  await run(
    'chat',
    `events.length = 0; window.drawn = 0; void (function draw() { drawn++; requestAnimationFrame(draw) })()`,
  );
  await open('tab');
  // Counts the frames drawn in five timer ticks of 40 ms, about 200 ms. Timers go on while
  // painting rests, so the promise resolves in either state, with 0 when nothing was painted.
  const framesInFiveTicks = () =>
    run(
      'chat',
      `new Promise((done) => { const first = drawn; let ticks = 0;
      const timer = setInterval(() => ++ticks === 5 && (clearInterval(timer), done(drawn - first)), 40) })`,
    );
  const rests = () => until(async () => (await framesInFiveTicks()) === 0, 'the rest');
  await rests();
  // The count itself is the condition: any number above 0 ends the wait.
  await views.manager.automation.withLease('chat', 5_000, () => until(framesInFiveTicks, 'frames'));
  await rests();
  // Unlike tab, chat hears nothing of being hidden, neither in its state nor through events.
  assert.deepEqual(await run('chat', '[document.visibilityState, events]'), ['visible', []]);

  // It still has its last word before it goes.
  await run(
    'chat',
    `document.onvisibilitychange = () => (localStorage.last = document.visibilityState); location.reload()`,
  );
  // During the reload the code can fail because its page is going away. That counts as not yet,
  // and the wait tries again.
  await until(() => run('chat', `localStorage.last === 'hidden'`)?.catch(() => false), 'the last word');
});

test('a page waits for its dialogs while people see it, and gets none otherwise', async () => {
  await open('chat');
  // The timeout lets this call return at once. A confirm called directly would hold it until
  // somebody answered, and the steps that answer come after it.
  await run('chat', `void setTimeout(() => (window.answer = confirm('Sure?')))`);
  // The dialog keeps the keyboard also against a click that reaches a page behind it.
  await until(() => views.manager.debugInfo('chat')?.dialogs === 1, 'the dialog');
  // Sent to the window's own page, not to the service.
  for (const type of ['mouseDown', 'mouseUp'] as const) {
    await views.window.page?.sendInput({ type, x: 5, y: 300, button: 'left', clickCount: 1 });
  }
  await acceptDialog();
  await until(() => run('chat', 'window.answer === true'), 'the answer');
  await open('tab');
  // Chat is hidden now, so each call returns at once with the answer of a dismissed dialog. Alert
  // gives undefined, which is turned into null for the comparison.
  assert.deepEqual(
    await run('chat', `[alert('x') ?? null, confirm('x'), prompt('x'), document.execCommand('Print')]`),
    [null, false, null, false],
  );
});

test('a page that must take the browser for Firefox finds nothing of Chromium', async () => {
  const hasData = (id: string) => run(id, `[navigator.userAgent.includes('Firefox'), 'userAgentData' in navigator]`);
  // The second pair shows that userAgentData is there for an ordinary service, so its absence in
  // the first means something.
  assert.deepEqual(
    [await hasData('tab'), await hasData('chat')],
    [
      [true, false],
      [false, true],
    ],
  );
});

test('popups have the same guards', async () => {
  await open('chat');
  // Opened from a click handler because browsers tie popups to a real action of the user.
  await run('chat', `document.onclick = () => void open('/')`);
  await click();
  const popup = await until(() => host.app.windows().find(({ kind }) => kind === 'popup'), 'the popup');
  // A popup that is still loading can make the code fail. Null then keeps the waits going.
  const runThere = (code: string) => popup.page?.mainFrame?.run(code).catch(() => null);
  // The blank document that a new window starts with is complete too, but its host is empty.
  await until(() => runThere(`location.host !== '' && document.readyState === 'complete'`), 'its page');
  popup.focus();
  await until(() => runThere('document.hasFocus()'), 'its focus'); // later it would take the keyboard from the dialog
  // The core refuses the dialog until it too has seen the popup in front.
  await runThere(`void setTimeout(function ask() { (window.answer = confirm('Sure?')) || setTimeout(ask, 200) })`);
  // The popup's dialog is counted with those of chat, the service that opened it, so the same
  // helper works.
  await acceptDialog();
  await until(() => runThere('window.answer === true'), 'the answer');
  // Left open, it would stay in front of the service in the tests that follow.
  popup.destroy();
});

test('a page finds its session storage again after it slept', async () => {
  const { manager } = views;
  // Chat must be out of sight before it can be put to sleep.
  await open('tab');
  await run('chat', `sessionStorage.setItem('token', 'x')`);
  // Makes chat 10 minutes old, beyond the 5 minutes of the settings, and the sweep then acts on it
  // without a real wait.
  manager.testHooks?.age('chat', 600_000);
  manager.testHooks?.sweep();
  await until(() => views.status('chat') === 'hibernated', 'sleep');
  await open('chat');
  // The page counted its items as its own script ran. One item means that the storage was back
  // before that, and not filled in later.
  assert.equal(await run('chat', 'firstSeen[2]'), 1);
});

test('passkeys need a person who uses the page', async () => {
  const page = views.pageOf('chat');
  // This authenticator confirms presence by itself, so a refusal without a click cannot come from
  // it.
  const authenticator = { protocol: 'ctap2', transport: 'internal', automaticPresenceSimulation: true };
  await page.debugger.attach('1.3');
  await page.debugger.send('WebAuthn.enable');
  await page.debugger.send('WebAuthn.addVirtualAuthenticator', { options: authenticator });
  // Notes the credential's type on success and the error's name on failure. The three attempts run
  // one after another, which fixes the order of the results: one without a click, one with a
  // signal that is already aborted, and one that is aborted while it waits, which must fail with
  // the very reason given.
  await run(
    'chat',
    `
    const results = (window.results = []);
    const note = (asked) => asked.then(({ type }) => type, ({ name }) => name).then((result) => results.push(result));
    const create = (options) => {
      const user = { id: new Uint8Array(16), name: 'a', displayName: 'A' };
      const pubKeyCredParams = [{ type: 'public-key', alg: -7 }];
      const publicKey = { challenge: new Uint8Array(16), rp: { name: 'Chat' }, user, pubKeyCredParams };
      return note(navigator.credentials.create({ publicKey, ...options }));
    };
    document.onclick = () => create({});
    const abort = new AbortController();
    const inField = { publicKey: {}, mediation: 'conditional', signal: abort.signal };
    create({})
      .then(() => create({ signal: AbortSignal.abort() }))
      .then(() => {
        const asked = note(navigator.credentials.get(inField));
        abort.abort(new TypeError('not needed any more'));
        return asked;
      });
  `,
  );
  const results = () => run<string[]>('chat', 'results');
  // All refusals must be in before the click, or its activation could let one of them through.
  await until(async () => (await results()).length === 3, 'the refusals');
  await click();
  await until(async () => (await results()).length === 4, 'the passkey');
  assert.deepEqual(await results(), ['NotAllowedError', 'AbortError', 'TypeError', 'public-key']);
  await page.debugger.detach();
});

test('a hostile page neither sees the scripts nor disturbs other services', async () => {
  told.length = 0;
  // Wakes the page without showing it, so chat stays the service on screen.
  views.manager.sleep.wake('hostile');
  await until(() => state('hostile')?.unread === 7, 'its count, which it cannot hide', 20_000);
  // The title loses its number, so that the new count has to come from the badge.
  await run('chat', `document.title = 'Chat'; document.querySelector('.c-mention_badge').textContent = '5'`);
  await run('chat', `void new Notification('real')`);
  await until(() => state('chat')?.unread === 5, 'the count of the other service');
  await until(() => told.some(({ from }) => from === 'chat'), 'the notification of the other service');
  // The page dispatches focus events without end, but these must not give it the real focus.
  assert.equal(views.pageOf('hostile').isFocused, false);
  // It makes 50 rounds per tick, so this takes more than 20 ticks of flooding.
  await until(() => run('hostile', 'count > 1000'), 'the end of its patience', 20_000);
  // The single entry was provoked by the page itself, with its JSON.stringify, before the flood. A
  // second would mean that the application's scripts had called something the page replaced.
  assert.deepEqual(await run('hostile', '[heardBefore, heard.length]'), [1, 1]);
  const spam = told.filter(({ from }) => from === 'hostile') as Array<Record<string, unknown>>;
  // The rate limit in forwardNotifications lets 20 through in 10 seconds, out of more than 1000
  // that were asked for.
  assert.ok(spam.length <= 20, `${spam.length} notifications`);
  // Events that the page forged carry the title 'forged', so one of those here would mean that a
  // made-up event was believed.
  assert.ok(spam.every(({ title }) => String(title).startsWith('spam')));
  assert.deepEqual(faults, []);
});
