// What a section of the settings consists of. section-loaders.ts lists the sections.
import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import type { AppTextKey } from '../../logic/actions/attempt';

/** Something in the section needs the user: a coloured dot says so. */
export type AttentionTone = 'danger' | 'accent';

/** One thing that the search of the settings can find. */
export type SearchEntry = {
  /** The anchor of the setting, for example "general.language", or the name of the section for the section itself. */
  readonly id: string;
  readonly title: AppTextKey;
  readonly description?: AppTextKey;
  readonly info?: readonly AppTextKey[];
  /** What people call it in either language, besides the words of its texts. */
  readonly keywords?: readonly string[];
  /** Whoever types one of these means this entry. */
  readonly primary?: readonly string[];
  /** For an entry whose id is no anchor on the page: the tab that it leads to. */
  readonly tab?: string;
};

export type SectionScreen = {
  readonly Icon: LucideIcon;
  readonly Page: ComponentType;
  /** The names of its tabs, by their ids. */
  readonly tabs?: Readonly<Record<string, AppTextKey>>;
  /** The section itself comes first. */
  readonly search: readonly SearchEntry[];
  readonly useAttention?: () => AttentionTone | null;
  /** While it answers true, neither the navigation nor the search offers the section. */
  readonly useIsHidden?: () => boolean;
};

/** One tab of the privacy section; each comes from a feature of its own. */
export type PrivacyTab = {
  readonly label: AppTextKey;
  readonly Panel: ComponentType;
  readonly search: readonly SearchEntry[];
};
