/*
 * Runs createPower() on a private bus where the test itself plays the login service and the screen
 * saver. setup() hands in one connection as both system and session bus, a fake sleep delay and a
 * clock that a test can move. Listeners append to `heard` and the fake delay to `delays`, so the
 * assertions compare whole sequences of events. Each test gets its own desktop.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPrivateDesktop, until } from '../../testing/desk/private-desktop';
import { createPower } from './power';

const LOGIN = 'org.freedesktop.login1';
let desktop: Awaited<ReturnType<typeof startPrivateDesktop>>;
beforeEach(async () => {
  desktop = await startPrivateDesktop();
});
afterEach(() => desktop.stop());

async function setup(now = () => Date.now()) {
  const bus = await desktop.connect();
  const onError = (error: unknown) => desktop.errors.push(error);
  const heard: string[] = [];
  const delays: string[] = [];
  // letGo records the last event heard at that moment, which proves the order: the news of the
  // sleep first, the release after it.
  const sleepDelay = { hold: () => void delays.push('held'), letGo: () => void delays.push(`let go, ${heard.at(-1)}`) };
  const parts = createPower({ desktopEntry: 'halvana', systemBus: bus, sessionBus: bus, sleepDelay, now, onError });
  parts.power.onSuspended(() => heard.push('suspended'));
  parts.power.onResumed(() => heard.push('resumed'));
  // Reads the state inside the listener, so isLocked must be set before the event goes out.
  // 'locked' also comes before any look at idle time, which would throw while presence is unknown.
  parts.power.onScreenLocked(() => heard.push(`locked, reads ${parts.power.idleState(60)}`));
  parts.power.onScreenUnlocked(() => heard.push('unlocked'));
  parts.power.onShuttingDown(() => heard.push('shutting down'));
  return { ...parts, bus, heard, delays };
}

test('sleep, shutdown and screen lock are heard from the system', async () => {
  // Must be owned before start(), which otherwise finds no login service and watches the clock
  // instead.
  const login = await desktop.own(LOGIN);
  const saver = await desktop.own('org.gnome.ScreenSaver');
  const { start, stop, bus, heard, updatePresence } = await setup();
  start();
  // The signals below are sent once, so the subscriptions must stand by then. The bus answers this
  // call after what the same connection sent before it.
  await bus.call({ service: 'org.freedesktop.DBus', path: '/', interface: 'org.freedesktop.DBus', member: 'GetId' });

  const tell = (member: string, value: boolean) =>
    login.emit('/org/freedesktop/login1', `${LOGIN}.Manager`, member, 'b', [value]);
  tell('PrepareForSleep', true);
  tell('PrepareForSleep', false);
  tell('PrepareForShutdown', false); // called off
  tell('PrepareForShutdown', true);
  await until(() => heard.length === 3, 'the news of the system');
  saver.emit('/org/gnome/ScreenSaver', 'org.gnome.ScreenSaver', 'ActiveChanged', 'b', [true]);
  await until(() => heard.length === 4, 'the lock');
  updatePresence({ isIdle: false, isLocked: true }); // the same lock, told twice
  // The browser's report is withdrawn, but the screen saver's still says locked, so nothing is
  // heard until that one ends too.
  updatePresence({ isIdle: false, isLocked: false });
  saver.emit('/org/gnome/ScreenSaver', 'org.gnome.ScreenSaver', 'ActiveChanged', 'b', [false]);
  await until(() => heard.length === 5, 'the unlock');
  expect(heard).toEqual(['suspended', 'resumed', 'shutting down', 'locked, reads locked', 'unlocked']);
  stop();
});

test('the computer waits with its sleep until the news of it has been heard, each time', async () => {
  const login = await desktop.own(LOGIN);
  const { start, stop, heard, delays } = await setup();
  start();
  const sleep = (isBefore: boolean) =>
    login.emit('/org/freedesktop/login1', `${LOGIN}.Manager`, 'PrepareForSleep', 'b', [isBefore]);
  // Repeated because the subscription may not stand yet. Each repetition restarts the one-second
  // timer, so the delay is still let go once.
  await until(() => {
    sleep(true);
    return heard.length > 0;
  }, 'the news of a sleep');
  await until(() => delays.length === 2, 'the end of the delay');
  sleep(false);
  await until(() => delays.length === 3, 'the next delay');
  expect(delays).toEqual(['held', 'let go, suspended', 'held']);
  // Stopping lets go of the delay as well, so it has to follow the assertion on `delays`.
  stop();
});

test('a locked session counts as a locked screen, and so does the order to lock it', async () => {
  const login = await desktop.own(LOGIN);
  const [root, session, other] = ['', '/session/_32', '/session/_33'].map((path) => `/org/freedesktop/login1${path}`);
  // The id read at session/auto is what GetSession must be given: '2' leads to _32, anything else
  // to _33.
  const properties = { Id: { type: 's', read: () => '2' } };
  login.serve(`${root}/session/auto`, `${LOGIN}.Session`, { properties });
  const find = { takes: 's', gives: 'o', run: (id: string) => [id === '2' ? session : other] };
  login.serve(root!, `${LOGIN}.Manager`, { methods: { GetSession: find } });
  const { start, stop, heard } = await setup();
  start();
  const hint = (path: string, isLocked: boolean) =>
    login.emit(path, 'org.freedesktop.DBus.Properties', 'PropertiesChanged', 'sa{sv}as', [
      `${LOGIN}.Session`,
      [['LockedHint', ['b', isLocked]]],
      [],
    ]);
  await until(() => {
    login.emit(session!, `${LOGIN}.Session`, 'Lock');
    return heard.length > 0;
  }, 'the order to lock');
  // No LockedHint confirms the order, so its report lapses after two seconds.
  await until(() => heard.length === 2, 'the end of an order that nobody follows');
  hint(other!, true); // somebody else's
  hint(session!, true);
  hint(session!, false);
  await until(() => heard.length === 4, 'the locked session');
  expect(heard).toEqual(['locked, reads locked', 'unlocked', 'locked, reads locked', 'unlocked']);
  stop();
});

test('idle time counts from the last input, and is not made up', async () => {
  let now = 1_000_000;
  const { power, updatePresence } = await setup(() => now);
  expect(() => power.idleSeconds()).toThrow();
  updatePresence({ isIdle: false, isLocked: false });
  expect(power.idleSeconds()).toBe(0);
  // Idle since 1,000,000 - 60,000 = 940,000. At 1,240,000 that makes 300 seconds, which is idle
  // for a limit of 300 but not of 301.
  updatePresence({ isIdle: true, isLocked: false }); // told after a minute without input
  now += 240_000;
  expect(power.idleSeconds()).toBe(300);
  expect([power.idleState(301), power.idleState(300)]).toEqual(['active', 'idle']);
});

test('without the system service a jump of the clock means that the computer slept', async () => {
  // Fakes intervals alone, so that the bus keeps its real timers.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  let now = 0;
  const { start, stop, heard } = await setup(() => now);
  start();
  // One check runs per round. The gaps are 10 s, 10 s, an hour and 10 s, and just the hour exceeds
  // the 60 s limit.
  for (const passedMs of [10_000, 10_000, 3_600_000, 10_000]) {
    now += passedMs;
    vi.advanceTimersByTime(10_000);
  }
  stop();
  vi.useRealTimers();
  expect(heard).toEqual(['resumed']);
});
