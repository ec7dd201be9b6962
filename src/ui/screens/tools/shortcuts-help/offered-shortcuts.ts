// Which of the shortcuts work in this build, and which of them fit a search.

import { hasDialog } from '../../../boot/lists/dialog-loaders';
import type { DialogKind } from '../../../logic/dialogs/dialog-kinds';
import type { ShortcutKind } from '../../../logic/keyboard/key-labels';
import type { ShortcutCatalogItem, ShortcutCatalogSection } from '../../../logic/keyboard/shortcut-catalog';
import type { Dictionary } from '../../../texts/id/dictionary';
import type { Translator } from '../../../texts/translator';

const DIALOGS: Partial<Record<ShortcutKind, DialogKind>> = {
  palette: 'palette',
  settings: 'settings',
  'task-manager': 'tasks',
  downloads: 'downloads',
};

function isOffered({ command }: ShortcutCatalogItem, canLock: boolean): boolean {
  if (command === 'lock') return canLock;
  const dialog = command && DIALOGS[command];
  return !dialog || hasDialog(dialog);
}

type Facts = {
  translators: readonly Translator<Dictionary>[];
  /** A lock is set, or can be. */
  canLock: boolean;
  /** This section has a row of its own that fits. */
  kept?: ShortcutCatalogSection['id'] | null;
};

/** By the label in either language, or by a key. Sections with nothing left are dropped. */
export function findShortcuts(
  sections: readonly ShortcutCatalogSection[],
  typed: string,
  { translators, canLock, kept }: Facts,
): ShortcutCatalogSection[] {
  const query = typed.trim().toLowerCase();
  const fits = ({ id, keys }: ShortcutCatalogItem) =>
    [...translators.map(({ t }) => t(`shortcuts.items.${id}`)), ...keys.flat()].some((text) =>
      text.toLowerCase().includes(query),
    );
  return sections
    .map((section) => ({ ...section, items: section.items.filter((item) => isOffered(item, canLock) && fits(item)) }))
    .filter(({ id, items }) => items.length > 0 || id === kept);
}
