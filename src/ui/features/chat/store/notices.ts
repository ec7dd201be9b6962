// Dialogs and notices of the chat screens.
import type { ChatDialogDescriptor } from './chat-dialog';
import { setChatState } from './chat-store';
import { syncActiveSlot } from './follow-core';
import { invokeActive } from './requests';

/** Null closes the open one. */
export function openChatDialog(dialog: ChatDialogDescriptor | null) {
  // Done before the dialog is shown, so that it opens on the synced slot; closing does not need
  // it.
  if (dialog) syncActiveSlot();
  setChatState({ dialog });
}

export const dismissNotice = (key: string) =>
  setChatState(({ dismissed }) => ({ dismissed: { ...dismissed, [key]: true } }));

/**
 * The warning goes at once, without waiting for the core; a failed answer does not bring it back.
 */
export function dismissStorageWarning() {
  setChatState(({ status }) => ({ status: { ...status, storageWarning: null } }));
  void invokeActive('ackStorageWarning');
}
