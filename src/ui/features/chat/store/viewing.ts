// Tells the core which conversation is on the screen, so that it raises no notifications for it.

import { coversContent, useOverlayState } from '../../../logic/view-host/overlay';
import { getBridge } from '../../../state/bridge/bridge';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { chatState } from './chat-store';

let isAttached = false;

/** Whether the chat's stage is there. */
export const isStageAttached = () => isAttached;

export function setStageAttached(value: boolean) {
  isAttached = value;
}

export function reportViewing() {
  const { slot, selectedId } = chatState();
  if (slot === null) return;
  const isShown = isAttached && useHvChatShellStore.getState().open && !coversContent(useOverlayState.getState());
  const seen = isShown ? selectedId : null;
  getBridge()
    .invoke('hvchat:setViewing', slot, seen)
    .catch(() => {}); // at worst, a notification too many
}
