// Draws the dialogs about accounts and devices, once their code is loaded.
import { hvChatAccountsExtension } from '../../../state/chat/accounts-extension';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';

export function HvChatAlertHost() {
  useHvChatShellStore((state) => state.texts); // the extension has arrived
  const Overlay = hvChatAccountsExtension()?.Overlay;
  return Overlay && <Overlay />;
}
