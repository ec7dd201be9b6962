// Removes the lines of a menu that separate nothing.
import type { MenuEntry } from '../../../host/api';

const isSeparator = (entry: MenuEntry | undefined) => entry?.type === 'separator';

export function tidySeparators(entries: readonly MenuEntry[]): readonly MenuEntry[] {
  const single = entries.filter(
    (entry, index) => !isSeparator(entry) || (index > 0 && !isSeparator(entries[index - 1])),
  );
  return isSeparator(single.at(-1)) ? single.slice(0, -1) : single;
}
