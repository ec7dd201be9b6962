// Everything that the palette offers at this moment.
import { PALETTE_PROVIDERS } from '../../boot/lists/slots';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { actionItems, toolItems } from './action-items';
import { appearanceItems } from './appearance-items';
import type { PaletteItem } from './palette-item';
import { serviceItems, workspaceItems } from './service-items';

/** Follows the whole store, but only while the palette is open. */
export function usePaletteItems(): readonly PaletteItem[] {
  const context = { app: useAppStore(), translator: useTranslator() };
  const ofFeatures = PALETTE_PROVIDERS.flatMap(({ useEntries }) => useEntries());
  return [
    ...serviceItems(context),
    ...workspaceItems(context),
    ...actionItems(context),
    ...toolItems(context),
    ...appearanceItems(context),
    ...ofFeatures,
  ];
}
