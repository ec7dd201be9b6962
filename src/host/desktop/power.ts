// Sleep, shutdown, the end of the person's session, screen lock and their presence.

import type { Power } from '../api';
import { createEndings } from '../endings';
import { createEventSource } from '../events';
import type { PresenceFact } from '../in-page/system-facts';
import type { Bus } from './bus';
import { createLogOutWatch } from './log-out';
import type { SleepDelay } from './sleep-delay';

export type PowerDeps = {
  /** Under which the desktop has our menu entry. */
  desktopEntry: string;
  systemBus: Bus;
  sessionBus: Bus;
  sleepDelay: SleepDelay;
  now: () => number;
  onError: (error: unknown) => void;
};

const LOGIN = {
  service: 'org.freedesktop.login1',
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
};
const SESSION = `${LOGIN.service}.Session`;
const PROPERTIES = 'org.freedesktop.DBus.Properties';
const SCREEN_SAVERS = ['org.freedesktop.ScreenSaver', 'org.gnome.ScreenSaver'];
/** The order to lock reaches every program; whether the screen did lock, another one says right after it. */
const LOCK_ORDER_MS = 2_000;
const IDLE_IS_TOLD_AFTER_MS = 60_000;
/** What was begun at the news of a sleep (goodbyes, a lock that hides the window) is done by then. The system gives 5 s. */
const SLEEP_DELAY_MS = 1_000;
/** Our timers stand still while the computer sleeps: a gap this long between two of them was a sleep. */
const CLOCK_CHECK_MS = 10_000;
const CLOCK_JUMP_MS = 60_000;

export function createPower({ desktopEntry, systemBus, sessionBus, sleepDelay, now, onError }: PowerDeps) {
  const suspended = createEventSource(onError);
  const resumed = createEventSource(onError);
  const locked = createEventSource(onError);
  const unlocked = createEventSource(onError);
  const shuttingDown = createEventSource(onError);
  const endings = createEndings();
  const lockReports = new Map<string, boolean>(); // several sources may know; one is enough
  let isLocked = false;
  let idleSince: number | null = null;
  let isPresenceKnown = false;
  const logOut = createLogOutWatch({ sessionBus, desktopEntry, onLogOut: shuttingDown.emit, onError });

  function noteLock(source: string, value: boolean) {
    lockReports.set(source, value);
    const next = [...lockReports.values()].some(Boolean);
    if (next === isLocked) return;
    isLocked = next;
    (isLocked ? locked : unlocked).emit();
  }

  function idleSeconds() {
    if (!isPresenceKnown) throw new Error('This system does not tell whether somebody is there');
    return idleSince === null ? 0 : Math.max(0, Math.floor((now() - idleSince) / 1000));
  }

  const power: Power = Object.freeze({
    onSuspended: suspended.listen,
    onResumed: resumed.listen,
    onScreenLocked: locked.listen,
    onScreenUnlocked: unlocked.listen,
    onShuttingDown: shuttingDown.listen,
    idleSeconds,
    idleState(idleAfterSeconds: number) {
      if (isLocked) return 'locked';
      return idleSeconds() >= idleAfterSeconds ? 'idle' : 'active';
    },
  });

  function watchClock() {
    let lastAt = now();
    const timer = setInterval(() => {
      const at = now();
      if (at - lastAt > CLOCK_JUMP_MS) resumed.emit();
      lastAt = at;
    }, CLOCK_CHECK_MS).unref();
    endings.add(() => clearInterval(timer));
  }

  /** Desktops whose screen saver does not answer on the bus lock by way of the session. */
  async function followSession() {
    const ours = { service: LOGIN.service, path: `${LOGIN.path}/session/auto`, interface: PROPERTIES };
    const [id] = await systemBus.call({ ...ours, member: 'Get', signature: 'ss', args: [SESSION, 'Id'] });
    const [path] = await systemBus.call({ ...LOGIN, member: 'GetSession', signature: 's', args: [id] });
    const session = { service: LOGIN.service, path: String(path) };
    let orderEnd: NodeJS.Timeout | undefined;
    endings.add(
      systemBus.follow({ ...session, interface: SESSION, member: 'Lock' }, () => {
        clearTimeout(orderEnd);
        orderEnd = setTimeout(noteLock, LOCK_ORDER_MS, 'order', false).unref();
        noteLock('order', true);
      }),
      systemBus.follow({ ...session, interface: PROPERTIES, member: 'PropertiesChanged' }, ({ args }) => {
        const { LockedHint } = Object.fromEntries(args[1] as Array<[string, unknown]>);
        if (typeof LockedHint === 'boolean') noteLock('session', LockedHint);
      }),
      () => clearTimeout(orderEnd),
    );
  }

  function followSleep() {
    let delayEnd: NodeJS.Timeout | undefined;
    sleepDelay.hold();
    endings.add(
      systemBus.follow({ ...LOGIN, member: 'PrepareForSleep' }, ({ args }) => {
        clearTimeout(delayEnd);
        if (args[0] === true) {
          delayEnd = setTimeout(sleepDelay.letGo, SLEEP_DELAY_MS).unref();
          suspended.emit();
        } else {
          sleepDelay.hold(); // for the next time
          resumed.emit();
        }
      }),
      () => clearTimeout(delayEnd),
      sleepDelay.letGo,
    );
  }

  return Object.freeze({
    power,
    start() {
      logOut.start();
      for (const name of SCREEN_SAVERS) {
        const source = { service: name, interface: name, member: 'ActiveChanged' };
        endings.add(sessionBus.follow(source, ({ args }) => noteLock(name, args[0] === true)));
      }
      if (!systemBus.hasService(LOGIN.service)) return watchClock();
      followSleep();
      endings.add(
        systemBus.follow({ ...LOGIN, member: 'PrepareForShutdown' }, ({ args }) => {
          if (args[0] === true) shuttingDown.emit();
        }),
      );
      followSession().catch(() => {}); // whoever signed in to no desktop has none
    },
    async stop() {
      endings.endAll();
      await logOut.stop();
    },
    /** The person has logged out: nothing of ours can be seen any more. */
    noteScreenGone: shuttingDown.emit,
    updatePresence(fact: PresenceFact | null) {
      isPresenceKnown = fact !== null;
      if (!fact) return;
      if (!fact.isIdle) idleSince = null;
      else idleSince ??= now() - IDLE_IS_TOLD_AFTER_MS;
      noteLock('browser', fact.isLocked);
    },
  });
}
