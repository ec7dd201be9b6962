// Global shortcuts where programs may not read the keyboard: the desktop's portal asks the user and listens for us.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Accelerator } from './accelerator';
import type { Bus } from './bus';
import { askPortal, PORTAL, type PortalOptions, readPortalVersion } from './portal';

const SHORTCUTS = 'org.freedesktop.portal.GlobalShortcuts';
const REGISTRY = 'org.freedesktop.host.portal.Registry';
/** Right after the login it may only be starting. */
const PORTAL_START_MS = 30_000;
const MODIFIER_NAMES = { control: 'CTRL', alt: 'ALT', shift: 'SHIFT', meta: 'LOGO' } as const;
/** As X11 names them. */
const KEY_NAMES: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    [
      ['!', 'exclam quotedbl numbersign dollar percent ampersand apostrophe parenleft parenright asterisk plus comma'],
      ['-', 'minus period slash'],
      [':', 'colon semicolon less equal greater question at'],
      ['[', 'bracketleft backslash bracketright asciicircum underscore grave'],
      ['{', 'braceleft bar braceright asciitilde'],
    ].flatMap(([first, names]) =>
      names!.split(' ').map((name, index) => [String.fromCharCode(first!.charCodeAt(0) + index), name]),
    ),
  ),
  ...{ plus: 'plus', space: 'space', tab: 'Tab', backspace: 'BackSpace', delete: 'Delete', insert: 'Insert' },
  ...{ return: 'Return', enter: 'Return', escape: 'Escape', esc: 'Escape', up: 'Up', down: 'Down', left: 'Left' },
  ...{ right: 'Right', home: 'Home', end: 'End', pageup: 'Page_Up', pagedown: 'Page_Down' },
};

export type PortalShortcutsDeps = {
  bus: Bus;
  /** A connection for the shortcuts alone: it has to say whose it is before anything else. */
  openBus: () => Bus;
  appName: string;
  /** Where the person's menu entries lie. */
  entriesFolder: string;
  onError: (error: unknown) => void;
};

export function createPortalShortcuts({ bus, openBus, appName, entriesFolder, onError }: PortalShortcutsDeps) {
  let isOpen = false;
  let introduced: Promise<Bus> | null = null;
  let lastSession = 0;

  /** GNOME gives keys only to a program whose name has a dot, and that has an entry of that name. */
  async function introduce(): Promise<Bus> {
    const id = `app.${appName.toLowerCase()}`;
    const file = join(entriesFolder, `${id}.desktop`);
    const entry = `[Desktop Entry]\nType=Application\nName=${appName}\nIcon=${appName.toLowerCase()}\nNoDisplay=true\n`;
    const ownBus = openBus();
    try {
      mkdirSync(entriesFolder, { recursive: true });
      if (!existsSync(file)) writeFileSync(file, entry);
      await ownBus.call({ ...PORTAL, interface: REGISTRY, member: 'Register', signature: 'sa{sv}', args: [id, []] });
    } catch {
      // An older portal finds out by itself who asks.
    }
    return ownBus;
  }

  /** A session takes its shortcuts only once, so each shortcut has its own. */
  async function bind(accelerator: Accelerator, run: () => void): Promise<() => void> {
    introduced ??= introduce();
    const bus = await introduced;
    const created = await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'CreateSession',
      signature: 'a{sv}',
      args: (options) => [options],
      options: [['session_handle_token', ['s', `halvana_${process.pid}_${++lastSession}`]]],
    });
    const session = String(created.results['session_handle'] ?? '');
    if (!session) throw new Error('The desktop refused the global shortcut');
    const stop = bus.follow({ ...PORTAL, interface: SHORTCUTS, member: 'Activated' }, ({ args: [source] }) => {
      if (source === session) run();
    });
    const release = () => {
      stop();
      const close = { service: PORTAL.service, path: session, interface: 'org.freedesktop.portal.Session' };
      bus.call({ ...close, member: 'Close' }).catch(onError);
    };
    const trigger = describeTrigger(accelerator);
    const wish: PortalOptions = [
      ['description', ['s', appName]],
      ['preferred_trigger', ['s', trigger]],
    ];
    const { isCancelled, results } = await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'BindShortcuts',
      signature: 'oa(sa{sv})sa{sv}',
      // By the name, the desktop remembers which keys the person has allowed for it.
      args: (options) => [session, [[trigger, wish]], '', options],
      options: [],
    });
    // GNOME says "cancelled" also when it gives the keys.
    if (!isCancelled || (results['shortcuts'] as unknown[] | undefined)?.length) return release;
    release();
    throw new Error('The desktop gives no global shortcut');
  }

  return Object.freeze({
    get isOpen() {
      return isOpen;
    },
    async open() {
      isOpen = bus.hasService(PORTAL.service);
    },
    /** Null: this desktop has none. Fails when it refuses; the user may have chosen other keys in the desktop's window. */
    async grab(accelerator: Accelerator, run: () => void) {
      const hasShortcuts = isOpen && (await readPortalVersion(bus, SHORTCUTS, PORTAL_START_MS)) > 0;
      return hasShortcuts ? bind(accelerator, run) : null;
    },
  });
}

/** The keys we would like. */
function describeTrigger({ modifiers, key }: Accelerator): string {
  const name = KEY_NAMES[key] ?? (/^f\d+$/.test(key) ? key.toUpperCase() : key);
  return [...[...modifiers].map((modifier) => MODIFIER_NAMES[modifier]), name].join('+');
}
