// Global shortcuts where programs may not read the keyboard: the desktop's portal asks the user and listens for us.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Accelerator } from './accelerator';
import type { Bus } from './bus';
import { askPortal, PORTAL, type PortalAnswer, type PortalOptions, readPortalVersion } from './portal';

const SHORTCUTS = 'org.freedesktop.portal.GlobalShortcuts';
const REGISTRY = 'org.freedesktop.host.portal.Registry';
/** Right after the login it may only be starting. */
const PORTAL_START_MS = 30_000;
/** Some portals never answer. */
const LIST_MS = 2_000;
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
};
/** Taken: another program has the keys. The user may also have chosen other ones in the desktop's window. */
type State = 'given' | 'taken' | 'refused';

export function createPortalShortcuts({ bus, openBus, appName, entriesFolder }: PortalShortcutsDeps) {
  let isOpen = false;

  /**
   * Each key belongs to a program of its own, as far as the desktop knows. Of two that one program has, GNOME forgets the
   * first and asks for it again at each start; in KDE the first falls silent, and the second does the work of both.
   * GNOME gives keys only to a program whose name has a dot, and that has an entry of that name.
   */
  async function introduce(trigger: string): Promise<Bus> {
    const id = `app.${appName.toLowerCase()}.${trigger.replaceAll('+', '_')}`;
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

  async function bind(bus: Bus, trigger: string, run: () => void): Promise<State> {
    const created = await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'CreateSession',
      signature: 'a{sv}',
      args: (options) => [options],
      options: [['session_handle_token', ['s', `halvana_${process.pid}`]]],
    });
    const session = String(created.results['session_handle'] ?? '');
    if (!session) return 'refused';
    bus.follow({ ...PORTAL, interface: SHORTCUTS, member: 'Activated' }, ({ args: [source] }) => {
      if (source === session) run();
    });
    // KDE knows it from an earlier start, and opens its settings at each binding.
    const known = await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'ListShortcuts',
      signature: 'oa{sv}',
      args: (options) => [session, options],
      options: [],
      signal: AbortSignal.timeout(LIST_MS),
    }).catch(() => null);
    if ((known?.results['shortcuts'] as unknown[] | undefined)?.length) return readState(known!);
    const wish: PortalOptions = [
      ['description', ['s', appName]],
      ['preferred_trigger', ['s', trigger]],
    ];
    const answer = await askPortal(bus, {
      interface: SHORTCUTS,
      member: 'BindShortcuts',
      signature: 'oa(sa{sv})sa{sv}',
      // By the name, the desktop remembers which keys the person has allowed for it.
      args: (options) => [session, [[trigger, wish]], '', options],
      options: [],
    });
    return readState(answer);
  }

  return Object.freeze({
    get isOpen() {
      return isOpen;
    },
    async open() {
      isOpen = bus.hasService(PORTAL.service);
    },
    /** Null: another program has the keys, or this desktop gives none to anybody. Fails when it refuses them. */
    async grab(accelerator: Accelerator, run: () => void) {
      if (!isOpen || (await readPortalVersion(bus, SHORTCUTS, PORTAL_START_MS)) === 0) return null;
      const trigger = describeTrigger(accelerator);
      const ownBus = await introduce(trigger);
      let state: State = 'refused';
      try {
        state = await bind(ownBus, trigger, run);
      } finally {
        if (state !== 'given') ownBus.close();
      }
      if (state === 'refused') throw new Error('The desktop gives no global shortcut');
      return state === 'given' ? () => ownBus.close() : null;
    },
  });
}

/** The keys we would like. */
function describeTrigger({ modifiers, key }: Accelerator): string {
  const name = KEY_NAMES[key] ?? (/^f\d+$/.test(key) ? key.toUpperCase() : key);
  return [...[...modifiers].map((modifier) => MODIFIER_NAMES[modifier]), name].join('+');
}

/** GNOME says "cancelled" also when it gives the keys, and newer versions of KDE do not list what they give. */
function readState({ isCancelled, results }: PortalAnswer): State {
  const shortcuts = results['shortcuts'] as Array<[id: string, facts: [string, unknown][]]> | undefined;
  if (!shortcuts?.[0]) return shortcuts || isCancelled ? 'refused' : 'given';
  return Object.fromEntries(shortcuts[0][1])['trigger_description'] === '' ? 'taken' : 'given';
}
