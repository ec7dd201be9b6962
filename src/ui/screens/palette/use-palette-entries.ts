// Everything that the palette offers at this moment.
import { useHvChatPaletteEntries } from '../../features/chat/shell/palette-entries';
import { useTransferPaletteCommands } from '../../features/online/transfer/transfer-commands';
import { useServiceLockPaletteCommands } from '../../features/privacy/lock/service-lock-commands';
import { usePrivacyScreenPaletteEntries } from '../../features/privacy/privacy-screen/palette-entries';
import { useLiveViewPaletteEntries } from '../../features/sharing/live-view/signs/palette-entries';
import { useScreenSharePaletteEntries } from '../../features/sharing/screen-share/signs/palette-entries';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { actionItems, toolItems } from './action-items';
import { appearanceItems } from './appearance-items';
import type { PaletteItem } from './palette-item';
import { serviceItems, workspaceItems } from './service-items';

/** Follows the whole store, but only while the palette is open. */
export function usePaletteEntries(): readonly PaletteItem[] {
  // Without a selector the hook returns the whole state, so any change in the store renders again
  // and rebuilds the lists with fresh values.
  const context = { app: useAppStore(), translator: useTranslator() };
  // The spreads at the end are hooks called in place. React needs them in the same order on each
  // render, so none may move behind a condition or an early return. The order here also counts for
  // the user: without a query the list stays as it is, and entries with equal scores keep it.
  return [
    ...serviceItems(context),
    ...workspaceItems(context),
    ...actionItems(context),
    ...toolItems(context),
    ...appearanceItems(context),
    ...usePrivacyScreenPaletteEntries(),
    ...useServiceLockPaletteCommands(),
    ...useTransferPaletteCommands(),
    ...useLiveViewPaletteEntries(),
    ...useScreenSharePaletteEntries(),
    ...useHvChatPaletteEntries(),
  ];
}
