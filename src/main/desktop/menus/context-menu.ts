// The entries of the menu that a right click on a page opens.
import type { ContextMenuFacts, MenuEntry } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import { isHttpUrl } from '../../base/addresses/address-policy';
import { type TextKey, t } from '../../base/texts/texts';
import { contextDownloadAllowed } from '../../services/catalog/context-download';
import type { ContextMenuActions } from '../../services/views/views-deps';
import { tidySeparators } from './tidy-separators';

const MAX_SUGGESTIONS = 5;
const SEPARATOR: MenuEntry = { type: 'separator' };

export type ContextMenuOptions = {
  lang: Lang;
  allowInspect: boolean;
  /** Entries for links and pictures. */
  allowLinks: boolean;
};

export function buildContextMenu(
  facts: ContextMenuFacts,
  actions: ContextMenuActions,
  { lang, allowInspect, allowLinks }: ContextMenuOptions,
): readonly MenuEntry[] {
  const { can } = facts;
  // Enabled unless told otherwise; a disabled entry stays visible, so the menu keeps its shape.
  const item = (key: TextKey, run: () => void, isEnabled = true): MenuEntry => ({
    label: t(lang, key),
    run,
    isEnabled,
  });

  function spelling(): MenuEntry[] {
    const { misspelledWord, suggestions } = facts;
    // A misspelled word outside a text field brings no entries, since it could not be replaced
    // there.
    if (!facts.isEditable || !misspelledWord) return [];
    const words = suggestions.slice(0, MAX_SUGGESTIONS).map((word): MenuEntry => {
      return { label: word, run: () => actions.replaceMisspelling(word) };
    });
    // Without suggestions a disabled line says so in their place, and the word can still be added
    // to the dictionary.
    return [
      ...(words.length > 0 ? words : [item('ctx.noSuggestions', () => {}, false)]),
      item('ctx.addToDictionary', () => actions.addToDictionary(misspelledWord)),
    ];
  }

  function link(): MenuEntry[] {
    const { linkUrl } = facts;
    // Other schemes get no entries: a `mailto:` link adds nothing to the menu.
    if (!allowLinks || !isHttpUrl(linkUrl)) return [];
    return [
      item('ctx.openLink', () => actions.openLink(linkUrl)),
      item('ctx.copyLink', () => actions.copyLink(linkUrl)),
    ];
  }

  function picture(): MenuEntry[] {
    const { mediaType, sourceUrl, pageUrl, hasImage } = facts;
    if (!allowLinks || mediaType !== 'image' || !sourceUrl) return [];
    // Each entry has its own condition, and one that fails leaves `false` in the list, to be
    // filtered out below. A `file:` picture, for example, keeps only the copy entry, and only if
    // `hasImage` is set.
    const entries: Array<MenuEntry | false> = [
      contextDownloadAllowed(sourceUrl, pageUrl) && item('ctx.saveImage', () => actions.downloadUrl(sourceUrl)),
      hasImage && item('ctx.copyImage', () => actions.copyImage(sourceUrl)),
      isHttpUrl(sourceUrl) && item('ctx.copyImageAddress', () => actions.copyText(sourceUrl)),
    ];
    return entries.filter((entry) => entry !== false);
  }

  function editing(): MenuEntry[] {
    const copy = item('ctx.copy', actions.copy, can.copy);
    // Outside a text field copying is the only edit on offer, and a selection of mere white space
    // does not count.
    if (!facts.isEditable) return facts.selection.trim() ? [copy] : [];
    return [
      item('ctx.undo', actions.undo, can.undo),
      item('ctx.redo', actions.redo, can.redo),
      SEPARATOR,
      item('ctx.cut', actions.cut, can.cut),
      copy,
      item('ctx.paste', actions.paste, can.paste),
      SEPARATOR,
      item('ctx.selectAll', actions.selectAll, can.selectAll),
    ];
  }

  const inspector = allowInspect ? [item('ctx.inspect', actions.inspect)] : [];
  // This order is the order in the menu. An empty group needs no special care here.
  const groups = [spelling(), link(), picture(), editing(), inspector];
  // Each group brings a line after it, even an empty one, and the surplus goes at the end. With
  // only "hi" selected, the list is three lines, Copy and two more lines, which shrinks to Copy
  // alone. If all groups are empty, nothing remains.
  return tidySeparators(groups.flatMap((group) => [...group, SEPARATOR]));
}
