// Hears that the person logs out while there is still time to save. Each desktop tells it in its own way.
import { createEndings } from '../endings';
import type { ReportError } from '../events';
import type { Bus } from './bus';

export type LogOutDeps = {
  sessionBus: Bus;
  /** Under which the desktop has our menu entry. */
  desktopEntry: string;
  onLogOut: () => void;
  onError: ReportError;
};

const GNOME_MANAGER = {
  service: 'org.gnome.SessionManager',
  path: '/org/gnome/SessionManager',
  interface: 'org.gnome.SessionManager',
};
/** This program of KDE runs only while it logs the person out. */
const KDE_LOG_OUT = 'org.kde.Shutdown';
const XFCE_MANAGER = { service: 'org.xfce.SessionManager', interface: 'org.xfce.Session.Manager' };
/** In the state before it, another program may still call the log-out off. */
const XFCE_LOG_OUT = 4;

export function createLogOutWatch({ sessionBus, desktopEntry, onLogOut, onError }: LogOutDeps) {
  const endings = createEndings();
  let letSessionEnd = async () => {};

  /**
   * GNOME and its relatives wait for whoever asks them to. From everybody else they take the bus or the display at once,
   * of which a browser dies: what was written in the last seconds is lost.
   */
  async function askGnomeToWait() {
    const register = { ...GNOME_MANAGER, member: 'RegisterClient', signature: 'ss', args: [desktopEntry, ''] };
    const [path] = await sessionBus.call(register);
    const client = { ...GNOME_MANAGER, path: String(path), interface: `${GNOME_MANAGER.interface}.ClientPrivate` };
    const agree = async () => {
      await sessionBus.call({ ...client, member: 'EndSessionResponse', signature: 'bs', args: [true, ''] });
    };
    endings.add(
      sessionBus.follow({ ...client, member: 'QueryEndSession' }, () => void agree().catch(onError)),
      sessionBus.follow({ ...client, member: 'EndSession' }, () => {
        letSessionEnd = agree;
        onLogOut();
      }),
    );
  }

  return Object.freeze({
    start() {
      sessionBus.onGone(onLogOut); // it lives as long as the session
      if (sessionBus.hasService(GNOME_MANAGER.service)) askGnomeToWait().catch(onError);
      // XFCE, and KDE on Wayland, take the display away soon after, and what was typed last has yet to be saved.
      endings.add(
        sessionBus.followService(KDE_LOG_OUT, (isRunning) => isRunning && onLogOut()),
        sessionBus.follow({ ...XFCE_MANAGER, member: 'StateChanged' }, ({ args }) => {
          if (args[1] === XFCE_LOG_OUT) onLogOut();
        }),
      );
    },
    /** The last thing that we do: a desktop that ends its session may have waited for it. */
    async stop() {
      endings.endAll();
      await letSessionEnd().catch(() => {}); // some do not wait so long
    },
  });
}
