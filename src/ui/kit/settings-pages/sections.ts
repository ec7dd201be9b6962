// All sections, for everything inside the sheet.
import { createContext, useContext, useMemo } from 'react';
import type { SettingsSection } from '../../logic/settings-focus/settings-sections';
import type { SectionScreen } from './section-screen';

export type LoadedSection = SectionScreen & { readonly id: SettingsSection };

const Sections = createContext<readonly LoadedSection[]>([]);
export const SectionsProvider = Sections.Provider;

/** Without those that are hidden at the moment. */
export function useSections(): readonly LoadedSection[] {
  const sections = useContext(Sections);
  const hidden = sections.map(({ useIsHidden }) => useIsHidden?.() ?? false); // always the same hooks in the same order
  return useMemo(() => sections.filter((_, place) => !hidden[place]), [sections, hidden.join()]);
}

export const useSection = (id: SettingsSection) => useContext(Sections).find((section) => section.id === id);
