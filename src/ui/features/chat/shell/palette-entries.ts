// HV Chat in the command palette.
import type { PaletteEntry, PaletteProvider } from '../../../boot/lists/slots';
import { hvChatAccountsExtension } from '../../../state/chat/accounts-extension';
import { openHvChat, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useTranslator } from '../../../texts/ui-translator';

const OPEN: PaletteEntry = {
  group: 'services',
  value: 'hvchat:open',
  label: 'HV Chat',
  onSelect: () => void openHvChat(),
};

function useEntries(): readonly PaletteEntry[] {
  const { lang } = useTranslator();
  const isAvailable = useHvChatShellStore((state) => state.available);
  useHvChatShellStore((state) => state.accounts);
  useHvChatShellStore((state) => state.texts);
  if (!isAvailable) return [];
  return hvChatAccountsExtension()?.palette(lang) ?? [OPEN];
}

export const hvChatPalette: PaletteProvider = { id: 'hvchat', useEntries };
