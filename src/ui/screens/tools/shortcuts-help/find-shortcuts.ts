// Which of the shortcuts fit a search.

import type { ShortcutCatalogItem, ShortcutCatalogSection } from '../../../logic/keyboard/shortcut-catalog';
import type { Dictionary } from '../../../texts/id/dictionary';
import type { Translator } from '../../../texts/translator';

type Facts = {
  translators: readonly Translator<Dictionary>[];
  /** This section has a row of its own that fits. */
  kept?: ShortcutCatalogSection['id'] | null;
};

/** By the label in either language, or by a key. Sections with nothing left are dropped. */
export function findShortcuts(
  sections: readonly ShortcutCatalogSection[],
  typed: string,
  { translators, kept }: Facts,
): ShortcutCatalogSection[] {
  const query = typed.trim().toLowerCase();
  const fits = ({ id, keys }: ShortcutCatalogItem) =>
    [...translators.map(({ t }) => t(`shortcuts.items.${id}`)), ...keys.flat()].some((text) =>
      text.toLowerCase().includes(query),
    );
  return sections
    .map((section) => ({ ...section, items: section.items.filter(fits) }))
    .filter(({ id, items }) => items.length > 0 || id === kept);
}
