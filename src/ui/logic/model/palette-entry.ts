// What a feature adds to the command palette.
import type { ReactNode } from 'react';

export type PaletteEntry = {
  /** The heading it stands under, such as "actions" or "services". */
  group: string;
  /** Unique among all entries. */
  value: string;
  label: string;
  /** Further words that find it. */
  keywords?: readonly string[];
  icon?: ReactNode;
  /** At the right edge, for example the keys that do the same. */
  right?: ReactNode;
  /** Runs after the palette has closed. */
  onSelect: () => void;
};
