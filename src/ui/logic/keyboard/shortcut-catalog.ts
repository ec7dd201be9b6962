// The rows of the shortcuts help. Their texts lie under "shortcuts" in the dictionary.
import type { Platform } from '../../../shared/app/app-info';
import { type CommandName, KEYBOARD_COMMANDS, shownKeys } from '../../../shared/bridge/keyboard-commands';
import type { Dictionary } from '../../texts/id/dictionary';
import { acceleratorKeys } from './key-labels';

type SectionId = keyof Dictionary['shortcuts']['groups'];
type ItemId = keyof Dictionary['shortcuts']['items'];
export type ShortcutCatalogItem = {
  id: ItemId;
  /** Any of these works. */
  keys: string[][];
  /** Also while somebody types in a service. */
  anywhere: boolean;
  /** Only while the find bar, or something that closes, is open. */
  context?: 'find' | 'overlay';
};
export type ShortcutCatalogSection = { id: SectionId; items: ShortcutCatalogItem[] };

type Row = Omit<ShortcutCatalogItem, 'keys' | 'anywhere'> & {
  section: SectionId;
  /** As menus write them; a command brings its own. */
  keys?: readonly string[];
  isOnlyInUi?: true;
};
/** What no command does, and what a command does on other keys. */
type OtherRow =
  | 'palette in the window'
  | 'close the window'
  | 'quit'
  | 'all workspaces'
  | 'next result'
  | 'previous result'
  | 'close';

/** In the order in which they are shown. Null: it has no row, or a feature brings it. */
const ROWS: Readonly<Record<CommandName | OtherRow, Row | null>> = {
  palette: { section: 'general', id: 'palette' },
  'palette in the window': { section: 'general', id: 'paletteUi', keys: ['CmdOrCtrl+K'], isOnlyInUi: true },
  'shortcuts-help': { section: 'general', id: 'help', keys: ['F1', 'CmdOrCtrl+/'] },
  settings: { section: 'general', id: 'settings' },
  lock: { section: 'general', id: 'lock' },
  'toggle-sidebar': { section: 'general', id: 'sidebar', isOnlyInUi: true },
  'close the window': { section: 'general', id: 'closeWindow', keys: ['CmdOrCtrl+W'] },
  quit: { section: 'general', id: 'quit', keys: ['CmdOrCtrl+Q'] },
  'toggle-window': { section: 'general', id: 'global' },
  'next-service': { section: 'navigation', id: 'nextService' },
  'prev-service': { section: 'navigation', id: 'prevService' },
  'switch-service': { section: 'navigation', id: 'switchService' },
  'switch-workspace': { section: 'navigation', id: 'switchWorkspace' },
  'all workspaces': { section: 'navigation', id: 'allWorkspaces', keys: ['CmdOrCtrl+Alt+0'], isOnlyInUi: true },
  find: { section: 'service', id: 'find' },
  'next result': { section: 'service', id: 'findNext', keys: ['Enter', 'F3'], isOnlyInUi: true, context: 'find' },
  'previous result': {
    section: 'service',
    id: 'findPrev',
    keys: ['Shift+Enter', 'Shift+F3'],
    isOnlyInUi: true,
    context: 'find',
  },
  'reload-service': { section: 'service', id: 'reload' },
  'zoom in': { section: 'service', id: 'zoomIn' },
  'zoom out': { section: 'service', id: 'zoomOut' },
  'zoom reset': { section: 'service', id: 'zoomReset' },
  'task-manager': { section: 'tools', id: 'tasks' },
  downloads: { section: 'tools', id: 'downloads' },
  close: { section: 'tools', id: 'close', keys: ['Escape'], isOnlyInUi: true, context: 'overlay' },
  'hvchat-account': null,
  'privacy-screen': null,
};
const SECTIONS = ['general', 'navigation', 'service', 'tools'] as const satisfies readonly SectionId[];

const isCommand = (name: string): name is CommandName => name in KEYBOARD_COMMANDS;

/** `globalAccelerator` brings the window up from other applications; null while it is switched off. */
export function shortcutCatalog(platform: Platform, globalAccelerator: string | null): ShortcutCatalogSection[] {
  const rows = Object.entries(ROWS).flatMap(([name, row]) => {
    if (!row) return [];
    const { section, isOnlyInUi, keys = isCommand(name) ? [shownKeys(name)] : [], ...item } = row;
    const written = name === 'toggle-window' ? [globalAccelerator ?? ''] : keys;
    const shown = written.filter((text) => text !== '').map((text) => acceleratorKeys(text, platform));
    return shown.length > 0 ? [{ section, item: { ...item, keys: shown, anywhere: !isOnlyInUi } }] : [];
  });
  return SECTIONS.map((id) => ({
    id,
    items: rows.filter(({ section }) => section === id).map(({ item }) => item),
  }));
}
