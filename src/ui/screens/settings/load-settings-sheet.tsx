// Fetches the settings: the sheet together with all sections, since its navigation and search speak of them all.
import type { ComponentType } from 'react';
import { SectionsProvider } from '../../kit/settings-pages/sections';
import { loadSections } from './section-loaders';
import { SettingsSheet } from './settings-sheet';

export async function loadSettingsSheet(): Promise<ComponentType> {
  const sections = await loadSections();
  return () => (
    <SectionsProvider value={sections}>
      <SettingsSheet />
    </SectionsProvider>
  );
}
