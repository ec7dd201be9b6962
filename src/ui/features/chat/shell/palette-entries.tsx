// HV Chat in the command palette.

import { LogoMark } from '../../../kit/icons/brand-mark';
import type { PaletteEntry } from '../../../logic/model/palette-entry';
import { hvChatAccountsExtension } from '../../../state/chat/accounts-extension';
import { openHvChat, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useTranslator } from '../../../texts/ui-translator';

const OPEN: PaletteEntry = {
  group: 'services',
  value: 'hvchat:open',
  label: 'HV Chat',
  onSelect: () => void openHvChat(),
};

export function useHvChatPaletteEntries(): readonly PaletteEntry[] {
  const { lang } = useTranslator();
  const isAvailable = useHvChatShellStore((state) => state.available);
  useHvChatShellStore((state) => state.accounts);
  useHvChatShellStore((state) => state.texts);
  if (!isAvailable) return [];
  const entries = hvChatAccountsExtension()?.palette(lang) ?? [OPEN];
  return entries.map((entry) => ({ ...entry, icon: <LogoMark variant="mark" size={18} /> }));
}
