// The application's menu. It lists every keyboard command, so that each can be found and reached with the mouse. Where
// windows have no menu bar, the keys that its entries register still work.
import type { App, MenuEntry, MenuRole } from '../../../host/api';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import {
  type CommandName,
  commandOf,
  KEYBOARD_COMMANDS,
  type ShortcutCommand,
  shownKeys,
} from '../../../shared/bridge/keyboard-commands';
import { type TextKey, t } from '../../base/texts/texts';

const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9] as const;
const SEPARATOR: MenuEntry = { type: 'separator' };

/** Of the menu "View", with a line between them. */
const VIEW_GROUPS = ['page', 'zoom', 'panels', 'neighbours', 'services', 'workspaces'] as const;
type Group = 'application' | (typeof VIEW_GROUPS)[number];
/** Where each command stands, in this order. Null: the menu has no entry for it. */
const PLACES: Readonly<Record<CommandName, [Group, TextKey] | null>> = {
  settings: ['application', 'menu.settings'],
  palette: ['page', 'menu.palette'],
  find: ['page', 'menu.find'],
  'toggle-sidebar': ['page', 'menu.toggleSidebar'],
  'reload-service': ['page', 'menu.reloadService'],
  'zoom in': ['zoom', 'menu.zoomIn'],
  'zoom out': ['zoom', 'menu.zoomOut'],
  'zoom reset': ['zoom', 'menu.zoomReset'],
  downloads: ['panels', 'menu.downloads'],
  'task-manager': ['panels', 'menu.taskManager'],
  lock: ['panels', 'menu.lock'],
  'shortcuts-help': ['panels', 'menu.shortcutsHelp'],
  'next-service': ['neighbours', 'menu.nextService'],
  'prev-service': ['neighbours', 'menu.prevService'],
  'switch-service': ['services', 'menu.serviceN'],
  'switch-workspace': ['workspaces', 'menu.workspaceN'],
  'hvchat-account': null,
  'privacy-screen': null,
  'toggle-window': null,
};

export type AppMenuOptions = {
  platform: App['platform'];
  isPackaged: boolean;
  lang: Lang;
  run: (command: ShortcutCommand) => void;
  /** For developers, both about the main window's page. */
  reloadPage: () => void;
  toggleDeveloperTools: () => void;
};

export function buildAppMenu(options: AppMenuOptions): readonly MenuEntry[] {
  const { platform, isPackaged, lang, run, reloadPage, toggleDeveloperTools } = options;
  const isMac = platform === 'darwin';
  const text = (key: TextKey, params?: { n: number }) => t(lang, key, params);
  /** macOS has the keys of all roles by itself. */
  const role = (name: MenuRole, accelerator?: string): MenuEntry => ({
    role: name,
    label: text(`menu.${name}`),
    ...(accelerator && { accelerator }),
  });
  /** The keys are only shown here: they work wherever the focus is, also without this menu. */
  const item = (name: CommandName, key: TextKey, n?: number): MenuEntry => ({
    label: text(key, n === undefined ? undefined : { n }),
    accelerator: shownKeys(name, n),
    isAcceleratorRegistered: false,
    run: () => run(commandOf(name, n)),
  });
  const itemsOf = (wanted: Group): MenuEntry[] =>
    (Object.keys(PLACES) as CommandName[]).flatMap((name) => {
      const [group, key] = PLACES[name] ?? [];
      if (group !== wanted || !key) return [];
      return KEYBOARD_COMMANDS[name].isNumbered ? DIGITS.map((n) => item(name, key, n)) : [item(name, key)];
    });
  const settings = itemsOf('application');

  const application: MenuEntry[] = isMac
    ? [
        role('about'),
        SEPARATOR,
        ...settings,
        SEPARATOR,
        role('services'),
        SEPARATOR,
        role('hide'),
        role('hideOthers'),
        role('unhide'),
        SEPARATOR,
        role('quit'),
      ]
    : [...settings, SEPARATOR, role('quit', 'Ctrl+Q')];
  const edit: MenuEntry[] = [
    role('undo'),
    role('redo'),
    SEPARATOR,
    role('cut'),
    role('copy'),
    role('paste'),
    ...(isMac ? [role('pasteAndMatchStyle')] : []),
    role('delete'),
    role('selectAll'),
  ];
  const view = VIEW_GROUPS.flatMap((group) => [SEPARATOR, ...itemsOf(group)]).slice(1);
  if (!isPackaged) {
    view.push(
      SEPARATOR,
      { label: text('menu.reloadUi'), accelerator: 'CmdOrCtrl+Shift+F5', run: reloadPage },
      { label: text('menu.devtools'), accelerator: 'CmdOrCtrl+Shift+F12', run: toggleDeveloperTools },
    );
  }
  const window: MenuEntry[] = isMac
    ? [role('minimize'), role('zoom'), SEPARATOR, role('front'), role('close')]
    : [role('minimize'), role('close', 'Ctrl+W')];

  return [
    { label: APP_NAME, submenu: application },
    { label: text('menu.edit'), submenu: edit },
    { label: text('menu.view'), submenu: view },
    { label: text('menu.window'), submenu: window },
  ];
}
