// Menus that open in our windows. The window's shell page draws them; what an entry does happens here.
import type { App, KeyFacts, KeyPress, Menu, MenuEntry, MenuRole, Page, Point, Theme, Window } from '../api';
import type { ShellPage } from '../browser/target';
import type { MenuRequest } from '../in-page/menu-layer';
import type { MenuItem } from '../in-page/menu-row';
import { describeAccelerator, isPressed, parseAccelerator } from './accelerator';

export type MenusDeps = {
  shell: Pick<ShellPage, 'call'>;
  theme: Pick<Theme, 'prefersDark' | 'accent'>;
  app: Pick<App, 'focusedPage' | 'quit'>;
  onError: (error: unknown) => void;
};

type Role = { label: string; accelerator?: string; run: (window: Window, page: Page | null) => void };
type Action = () => void;

const ROLES: Partial<Record<MenuRole, Role>> = {
  undo: { label: 'Undo', accelerator: 'Ctrl+Z', run: (_, page) => page?.edit('undo') },
  redo: { label: 'Redo', accelerator: 'Ctrl+Shift+Z', run: (_, page) => page?.edit('redo') },
  cut: { label: 'Cut', accelerator: 'Ctrl+X', run: (_, page) => page?.edit('cut') },
  copy: { label: 'Copy', accelerator: 'Ctrl+C', run: (_, page) => page?.edit('copy') },
  paste: { label: 'Paste', accelerator: 'Ctrl+V', run: (_, page) => page?.edit('paste') },
  delete: { label: 'Delete', run: (_, page) => page?.edit('delete') },
  selectAll: { label: 'Select all', accelerator: 'Ctrl+A', run: (_, page) => page?.edit('selectAll') },
  minimize: { label: 'Minimize', run: (window) => window.minimize() },
  close: { label: 'Close window', run: (window) => window.close() },
};

export function createMenus({ shell, theme, app, onError }: MenusDeps) {
  let applicationMenu: Menu | null = null;

  function runEntry(entry: MenuEntry, window: Window, page: Page | null) {
    if (entry.type === 'separator') return;
    if (entry.run) entry.run();
    else if (entry.role === 'quit') app.quit();
    else if (entry.role) ROLES[entry.role]?.run(window, page);
  }

  async function open(entries: readonly MenuEntry[], window: Window, at: Point) {
    const page = app.focusedPage(); // the open menu takes the focus, but its commands are for this page
    const actions: Action[] = [];
    const items = entries.map((entry) => describe(entry, actions, (chosen) => runEntry(chosen, window, page)));
    const request: MenuRequest = { items, at, theme: theme.prefersDark ? 'dark' : 'light', accent: theme.accent };
    const choice = await shell.call<number | null>('showMenu', request);
    if (choice !== null) actions[choice]?.();
  }

  return Object.freeze({
    createMenu(entries: readonly MenuEntry[]): Menu {
      return Object.freeze({
        entries,
        popup(window: Window, at: Point) {
          if (entries.length > 0 && !window.isDestroyed) open(entries, window, at).catch(onError);
        },
      });
    },

    /** Windows here have no menu bar: of this menu only the keys count. */
    setApplicationMenu(menu: Menu | null) {
      applicationMenu = menu;
    },
    /** Runs the entry that registered these keys, if there is one. */
    runApplicationKey(press: KeyPress, window: Window) {
      if (press.type !== 'down' || press.isRepeat || press.isKept || press.isInjected) return;
      const entry = applicationMenu && findByKey(applicationMenu.entries, press);
      if (entry) runEntry(entry, window, app.focusedPage());
    },
  });
}

/** Roles keep the keys that pages have anyway, so only an entry's own accelerator counts. */
function findByKey(entries: readonly MenuEntry[], pressed: KeyFacts): MenuEntry | undefined {
  for (const entry of entries) {
    if (entry.type === 'separator' || entry.isEnabled === false) continue;
    const isRegistered = entry.accelerator !== undefined && entry.isAcceleratorRegistered !== false;
    if (isRegistered && isPressed(parseAccelerator(entry.accelerator!), pressed)) return entry;
    const found = entry.submenu && findByKey(entry.submenu, pressed);
    if (found) return found;
  }
  return undefined;
}

/** An entry as the shell page draws it. Its id is the place of its action in `actions`. */
function describe(entry: MenuEntry, actions: Action[], run: (entry: MenuEntry) => void): MenuItem {
  if (entry.type === 'separator') return { isSeparator: true };
  const role = entry.role && ROLES[entry.role];
  const accelerator = entry.accelerator ?? role?.accelerator;
  return {
    id: actions.push(() => run(entry)) - 1,
    label: entry.label ?? role?.label ?? '',
    hint: accelerator ? describeAccelerator(accelerator) : '',
    isEnabled: entry.isEnabled ?? true,
    isChecked: entry.isChecked ?? null,
    icon: entry.icon && !entry.icon.isEmpty ? toDataAddress(entry.icon.toPng(2)) : null,
    submenu: entry.submenu?.map((below) => describe(below, actions, run)) ?? null,
  };
}

const toDataAddress = (png: Uint8Array) => `data:image/png;base64,${Buffer.from(png).toString('base64')}`;
