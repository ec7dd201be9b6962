// Which sections the settings have; each is code of its own. One line here brings a section into the navigation and the
// search, and brings back every button elsewhere that leads to it.
import { resolveSettingsSection, type SettingsSection } from '../settings-focus/settings-sections';
import { findSettingsTab } from '../settings-focus/settings-tabs';
import type { PrivacyTab } from './privacy/privacy-tab';
import type { SectionScreen } from './section-screen';

export const SECTION_LOADERS: Partial<Record<SettingsSection, () => Promise<SectionScreen>>> = {
  general: async () => (await import('./general/general-section')).generalSection,
};

/** The privacy section belongs to several features, each with a tab of it. */
export const PRIVACY_TAB_LOADERS: Partial<
  Record<'lock' | 'services' | 'adblock' | 'privacy', () => Promise<PrivacyTab>>
> = {};

/** `place` is a section by any of its names, or a setting, for example "privacy.lock". */
export function hasSettings(place: string): boolean {
  const setting = findSettingsTab(place);
  const section = setting?.section ?? resolveSettingsSection(place);
  const isTabThere = section !== 'privacy' || !setting || Object.hasOwn(PRIVACY_TAB_LOADERS, setting.tab);
  return SECTION_LOADERS[section] !== undefined && isTabThere;
}
