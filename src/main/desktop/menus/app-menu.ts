// The application's menu. It lists every keyboard command, so that each can be found and reached with the mouse. Where
// windows have no menu bar, the keys that its entries register still work.
import type { App, MenuEntry, MenuRole } from '../../../host/api';
import { APP_NAME } from '../../../shared/base/identifiers';
import type { Lang } from '../../../shared/base/language';
import type { ShortcutCommand } from '../../../shared/bridge/ui-messages';
import { type TextKey, t } from '../../base/texts/texts';

const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9] as const;
const SEPARATOR: MenuEntry = { type: 'separator' };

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
  const item = (label: string, accelerator: string, command: ShortcutCommand): MenuEntry => ({
    label,
    accelerator,
    isAcceleratorRegistered: false,
    run: () => run(command),
  });
  const settings = item(text('menu.settings'), isMac ? 'Cmd+,' : 'Ctrl+,', { kind: 'settings' });

  const application: MenuEntry[] = isMac
    ? [
        role('about'),
        SEPARATOR,
        settings,
        SEPARATOR,
        role('services'),
        SEPARATOR,
        role('hide'),
        role('hideOthers'),
        role('unhide'),
        SEPARATOR,
        role('quit'),
      ]
    : [settings, SEPARATOR, role('quit', 'Ctrl+Q')];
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
  const view: MenuEntry[] = [
    item(text('menu.palette'), 'CmdOrCtrl+Shift+K', { kind: 'palette' }),
    item(text('menu.find'), 'CmdOrCtrl+F', { kind: 'find' }),
    item(text('menu.toggleSidebar'), 'CmdOrCtrl+B', { kind: 'toggle-sidebar' }),
    item(text('menu.reloadService'), 'CmdOrCtrl+R', { kind: 'reload-service' }),
    SEPARATOR,
    item(text('menu.zoomIn'), 'CmdOrCtrl+=', { kind: 'zoom', action: 'in' }),
    item(text('menu.zoomOut'), 'CmdOrCtrl+-', { kind: 'zoom', action: 'out' }),
    item(text('menu.zoomReset'), 'CmdOrCtrl+0', { kind: 'zoom', action: 'reset' }),
    SEPARATOR,
    item(text('menu.downloads'), 'CmdOrCtrl+J', { kind: 'downloads' }),
    item(text('menu.taskManager'), 'Shift+Escape', { kind: 'task-manager' }),
    item(text('menu.lock'), 'CmdOrCtrl+Shift+L', { kind: 'lock' }),
    item(text('menu.shortcutsHelp'), 'F1', { kind: 'shortcuts-help' }),
    SEPARATOR,
    item(text('menu.nextService'), 'Ctrl+Tab', { kind: 'next-service' }),
    item(text('menu.prevService'), 'Ctrl+Shift+Tab', { kind: 'prev-service' }),
    SEPARATOR,
    ...DIGITS.map((n) =>
      item(text('menu.serviceN', { n }), `CmdOrCtrl+${n}`, { kind: 'switch-service', index: n - 1 }),
    ),
    SEPARATOR,
    ...DIGITS.map((n) =>
      item(text('menu.workspaceN', { n }), `CmdOrCtrl+Alt+${n}`, { kind: 'switch-workspace', index: n - 1 }),
    ),
  ];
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
