// Reads the state of one chat account. The answer alone tells of a conversation that a click on a notification asked for,
// and only once: whoever reads must see to it that it opens.
import type { HvChatState } from '../../../shared/chat/hvchat-state';
import { getBridge } from '../bridge/bridge';
import { hvChatVisible, openHvChat } from './hv-chat-shell-store';

export async function readHvChatState(slot: string, apply: (state: HvChatState) => void) {
  const state = await getBridge()
    .invoke('hvchat:readState', slot)
    .catch(() => null); // the next push brings it
  if (!state) return;
  apply(state);
  if (state.pendingOpen !== null && hvChatVisible(state)) openHvChat(slot, state.pendingOpen);
}
