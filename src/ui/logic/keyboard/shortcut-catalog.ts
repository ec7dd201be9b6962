// The rows of the shortcuts help. Their texts lie under "shortcuts" in the dictionary, by the same ids.
import type { Platform } from '../../../shared/app/app-info';
import type { Dictionary } from '../../texts/id/dictionary';
import { acceleratorKeys, altKey, paletteUiKeys, primaryKey, type ShortcutKind, shortcutKeys } from './key-labels';

export type ShortcutCatalogItem = {
  id: keyof Dictionary['shortcuts']['items'];
  command: ShortcutKind | null;
  /** Any of these works. */
  keys: string[][];
  /** Also while somebody types in a service. */
  anywhere: boolean;
  /** Only while the find bar, or something that closes, is open. */
  context?: 'find' | 'overlay';
};
export type ShortcutCatalogSection = { id: keyof Dictionary['shortcuts']['groups']; items: ShortcutCatalogItem[] };

/** `globalAccelerator` brings the window up from other applications; null while it is switched off. */
export function shortcutCatalog(platform: Platform, globalAccelerator: string | null): ShortcutCatalogSection[] {
  const primary = primaryKey(platform);
  const everywhere = (id: ShortcutCatalogItem['id'], command: ShortcutKind): ShortcutCatalogItem => ({
    id,
    command,
    keys: [shortcutKeys(command, platform)],
    anywhere: true,
  });
  const zoom = (id: ShortcutCatalogItem['id'], key: string): ShortcutCatalogItem => ({
    id,
    command: null,
    keys: [[primary, key]],
    anywhere: true,
  });

  const general: ShortcutCatalogItem[] = [
    everywhere('palette', 'palette'),
    { id: 'paletteUi', command: 'palette', keys: [paletteUiKeys(platform)], anywhere: false },
    { id: 'help', command: 'shortcuts-help', keys: [['F1'], [primary, '/']], anywhere: true },
    everywhere('settings', 'settings'),
    everywhere('lock', 'lock'),
    { ...everywhere('sidebar', 'toggle-sidebar'), anywhere: false },
    { id: 'closeWindow', command: null, keys: [[primary, 'W']], anywhere: true },
    { id: 'quit', command: null, keys: [[primary, 'Q']], anywhere: true },
  ];
  if (globalAccelerator !== null) {
    general.push({ id: 'global', command: null, keys: [acceleratorKeys(globalAccelerator, platform)], anywhere: true });
  }

  return [
    { id: 'general', items: general },
    {
      id: 'navigation',
      items: [
        everywhere('nextService', 'next-service'),
        everywhere('prevService', 'prev-service'),
        everywhere('switchService', 'switch-service'),
        everywhere('switchWorkspace', 'switch-workspace'),
        {
          id: 'allWorkspaces',
          command: 'switch-workspace',
          keys: [[primary, altKey(platform), '0']],
          anywhere: false,
        },
      ],
    },
    {
      id: 'service',
      items: [
        everywhere('find', 'find'),
        { id: 'findNext', command: null, keys: [['Enter'], ['F3']], anywhere: false, context: 'find' },
        {
          id: 'findPrev',
          command: null,
          keys: [
            ['Shift', 'Enter'],
            ['Shift', 'F3'],
          ],
          anywhere: false,
          context: 'find',
        },
        everywhere('reload', 'reload-service'),
        zoom('zoomIn', '='),
        zoom('zoomOut', '-'),
        zoom('zoomReset', '0'),
      ],
    },
    {
      id: 'tools',
      items: [
        everywhere('tasks', 'task-manager'),
        everywhere('downloads', 'downloads'),
        { id: 'close', command: null, keys: [['Esc']], anywhere: false, context: 'overlay' },
      ],
    },
  ];
}
