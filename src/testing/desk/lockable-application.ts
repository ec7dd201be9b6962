// The application with two services in loud colours, on a desktop with a tray, notifications, a screen saver and sleep.
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { lockFilePath } from '../../main/privacy/lock/lock-file';
import { createSecretRecord } from '../../main/privacy/lock/secret-record';
import { type ApplicationSetup, prepareApplication } from './application';
import { collectNotifications } from './notifications';
import { until } from './private-desktop';
import { playTray } from './tray';
import { watchScreen } from './watch-screen';

export const PIN = '204816';
export const CHAT = 'custom-000001';
export const MAIL = 'custom-000002';
/** The browser takes a second key in the same millisecond for a repeat of the first. */
export const KEY_PAUSE_MS = 3;
/**
 * Chat, mail and popup are also paths of the site, each painted in its colour; list and block are
 * parts of a page. No two values are equal, so a colour counted on the screen tells what is
 * visible. The page text below repeats the last two by hand: change them in both places.
 */
export const COLORS = { chat: 0xff00ff, mail: 0x00ff01, popup: 0xfe00fe, list: 0x00fffe, block: 0x00fffd };

/** Ten seconds of a hum: what is shorter does not count as music. */
const SONG = Buffer.concat([
  Buffer.from('UklGRqQ4AQBXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YYA4AQA=', 'base64'),
  Buffer.alloc(80_000, Buffer.from([120, 136])),
]);

const LOGIN = 'org.freedesktop.login1';
const LOGIN_PATH = '/org/freedesktop/login1';
/**
 * `_31` is session id 1 as logind escapes it in a path: the leading digit becomes an underscore
 * and its hex code.
 */
const SESSION = { path: `${LOGIN_PATH}/session/_31`, interface: `${LOGIN}.Session` };
const SAVER = 'org.freedesktop.ScreenSaver';

export type LockableApplication = Awaited<ReturnType<typeof startLockableApplication>>;

/** `type`: of the first service. One added by address can neither fill the screen nor share it. */
export async function startLockableApplication({
  hasPin = false,
  type = 'custom',
  ...setup
}: ApplicationSetup & { hasPin?: boolean; type?: string }) {
  const loads: string[] = [];
  const site = createServer(({ url = '/' }, response) => {
    if (url === '/notes') return void response.writeHead(200, { 'Content-Disposition': 'attachment' }).end('notes');
    if (url === '/song') {
      loads.push('song');
      return void response.writeHead(200, { 'Content-Type': 'audio/wav' }).end(SONG);
    }
    // `/mail` becomes `mail` and finds 0x00ff01. An unknown path, such as `/favicon.ico`, gets a
    // 404 and no entry in `loads`. A colour of 0 would count as missing too.
    const color = COLORS[url.slice(1) as keyof typeof COLORS];
    if (!color) return void response.writeHead(404).end();
    loads.push(url.slice(1));
    // Mail's number prints as `ff01`; without the padding CSS would read the four digits as a
    // colour with transparency. The script reaches elements by their ids as globals, and a key
    // that is not in its table does nothing.
    response.writeHead(200, { 'Content-Type': 'text/html' }).end(`<!doctype html><title>Private title</title>
      <body style="background:#${color.toString(16).padStart(6, '0')}"><input id="file" type="file" hidden>
      <select id="list"><option>One<option style="background:#00fffe">Two</select><input id="day" type="date">
      <a href="/mail"><p draggable="true" style="position:fixed;left:50px;top:300px;width:200px;height:200px;background:#00fffd"></p></a><script>
      onkeydown = ({ key }) => ({
        F8: () => open('/popup', '', 'width=600,height=500'),
        F9: () => print(),
        F2: () => file.click(),
        F4: () => location.assign('/notes'),
        F7: () => new Audio('/song').play(),
        l: () => list.showPicker(),
        d: () => day.showPicker(),
        f: () => document.documentElement.requestFullscreen(),
        h: () => { for (;;); },
        a: () => alert('Private words'),
        s: () => navigator.mediaDevices.getDisplayMedia(),
      })[key]?.();</script>`);
  });
  await once(site.listen(0, '127.0.0.1'), 'listening');
  const origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  // `setup` comes last, so services or addresses given by the caller replace these as a whole.
  const app = await prepareApplication({
    services: [
      { id: CHAT, type, name: 'Chat', url: `${origin}/chat` },
      { id: MAIL, type: 'custom', name: 'Mail', url: `${origin}/mail` },
    ],
    serviceUrls: type === 'custom' ? {} : { [type]: `${origin}/chat` }, // the others have their own
    ...setup,
  });
  // The lock has to be on disk before `app.start()`, and its path depends on the user data
  // prepared above.
  if (hasPin) {
    const record = await createSecretRecord('pin', PIN);
    writeFileSync(lockFilePath(app.userData), JSON.stringify({ ...record, pinLength: PIN.length }));
  }

  // Login signals belong to the system bus; this points the application to the private one, where
  // the names below are owned.
  app.environment['DBUS_SYSTEM_BUS_ADDRESS'] = app.desktop.address;
  const [login, saver] = await Promise.all([LOGIN, SAVER].map((name) => app.desktop.own(name)));
  login!.serve(`${LOGIN_PATH}/session/auto`, SESSION.interface, { properties: { Id: { type: 's', read: () => '1' } } });
  const findSession = { takes: 's', gives: 'o', run: () => [SESSION.path] };
  login!.serve(LOGIN_PATH, `${LOGIN}.Manager`, { methods: { GetSession: findSession } });
  const tray = await playTray(app.desktop);
  const notifications = await collectNotifications(app.desktop);
  const screen = await watchScreen(app.environment);

  // The application ends before the site it loads from. `close` alone would leave open connections
  // running, so they are cut.
  async function stop() {
    screen.stop();
    await app.stop();
    site.close().closeAllConnections();
  }
  // After a failed start the caller gets no `stop` to call, so everything is ended here before the
  // error goes on.
  await app.start().catch(async (error) => {
    await stop();
    throw error;
  });

  return {
    app,
    screen,
    /** The pages that were fetched from the site. */
    loads,
    notifications,
    // A few stray pixels are not enough; the whole block of 200 by 200 has 40,000. `hides` waits
    // until not one is left.
    shows: (name: keyof typeof COLORS) => until(async () => (await screen.count(COLORS[name])) > 10_000, name),
    hides: (name: keyof typeof COLORS) => until(async () => (await screen.count(COLORS[name])) === 0, `no ${name}`),
    clickInTray: tray.click,
    lockScreen: (isLocked: boolean) =>
      saver!.emit('/org/freedesktop/ScreenSaver', SAVER, 'ActiveChanged', 'b', [isLocked]),
    /** As `loginctl lock-session` does. */
    orderLock: () => login!.emit(SESSION.path, SESSION.interface, 'Lock'),
    // True announces the sleep, false the waking.
    sleep: (isBefore: boolean) => login!.emit(LOGIN_PATH, `${LOGIN}.Manager`, 'PrepareForSleep', 'b', [isBefore]),
    stop,
  };
}
