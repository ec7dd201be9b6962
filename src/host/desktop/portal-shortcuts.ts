// Global shortcuts where programs may not read the keyboard: the desktop's portal asks the user and listens for us.
import type { Accelerator } from './accelerator';
import type { Bus } from './bus';
import { askPortal, PORTAL, type PortalOptions, readPortalVersion } from './portal';

const SHORTCUTS = 'org.freedesktop.portal.GlobalShortcuts';
const MODIFIER_NAMES = { control: 'CTRL', alt: 'ALT', shift: 'SHIFT', meta: 'LOGO' } as const;

export type PortalShortcutsDeps = { bus: Bus; appName: string; onError: (error: unknown) => void };

export function createPortalShortcuts({ bus, appName, onError }: PortalShortcutsDeps) {
  let isOpen = false;

  /** A session takes its shortcuts only once, so each shortcut has its own. */
  async function bind(accelerator: Accelerator, run: () => void, isWanted: () => boolean): Promise<() => void> {
    const { results } = await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'CreateSession',
      signature: 'a{sv}',
      args: (options) => [options],
      options: [['session_handle_token', ['s', `halvana_${process.pid}_${Date.now()}`]]],
    });
    const session = String(results['session_handle'] ?? '');
    if (!session) throw new Error('The desktop refused the global shortcut');
    const stop = bus.follow({ ...PORTAL, interface: SHORTCUTS, member: 'Activated' }, ({ args: [source] }) => {
      if (source === session && isWanted()) run();
    });
    const wish: PortalOptions = [['description', ['s', appName]], ...describeTrigger(accelerator)];
    await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'BindShortcuts',
      signature: 'oa(sa{sv})sa{sv}',
      args: (options) => [session, [['show', wish]], '', options],
      options: [],
    });
    return () => {
      stop();
      const close = { service: PORTAL.service, path: session, interface: 'org.freedesktop.portal.Session' };
      bus.call({ ...close, member: 'Close' }).catch(onError);
    };
  }

  return Object.freeze({
    get isOpen() {
      return isOpen;
    },
    async open() {
      isOpen = (await readPortalVersion(bus, SHORTCUTS)) > 0;
    },
    /** Null: this desktop has none. The user may still refuse or choose other keys in the desktop's own window. */
    async grab(accelerator: Accelerator, run: () => void): Promise<(() => void) | null> {
      if (!isOpen) return null;
      let isWanted = true;
      const binding = bind(accelerator, run, () => isWanted).catch((error) => {
        onError(error);
        return () => {};
      });
      return () => {
        isWanted = false;
        void binding.then((end) => end());
      };
    },
  });
}

/** The keys we would like; none for those that the portal names in another way. */
function describeTrigger({ modifiers, key }: Accelerator): PortalOptions {
  const name = /^f\d+$/.test(key) ? key.toUpperCase() : key;
  if (!/^(?:[a-z0-9]|F\d+|space)$/.test(name)) return [];
  const keys = [...[...modifiers].map((modifier) => MODIFIER_NAMES[modifier]), name];
  return [['preferred_trigger', ['s', keys.join('+')]]];
}
