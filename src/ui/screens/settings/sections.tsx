// All sections, for everything inside the sheet.
import { createContext, useContext, useMemo } from 'react';
import { SECTION_LOADERS } from '../../boot/lists/section-loaders';
import { SETTINGS_SECTIONS, type SettingsSection } from '../../logic/settings-focus/settings-sections';
import type { SectionScreen } from './section-screen';

export type LoadedSection = SectionScreen & { readonly id: SettingsSection };

/** In the order of the navigation. */
export const loadSections = (): Promise<readonly LoadedSection[]> =>
  Promise.all(SETTINGS_SECTIONS.map(async (id) => ({ ...(await SECTION_LOADERS[id]()), id })));

const Sections = createContext<readonly LoadedSection[]>([]);
export const SectionsProvider = Sections.Provider;

/** Without those that are hidden at the moment. */
export function useSections(): readonly LoadedSection[] {
  const sections = useContext(Sections);
  const hidden = sections.map(({ useIsHidden }) => useIsHidden?.() ?? false); // always the same hooks in the same order
  return useMemo(() => sections.filter((_, place) => !hidden[place]), [sections, hidden.join()]);
}

export const useSection = (id: SettingsSection) => useContext(Sections).find((section) => section.id === id);
