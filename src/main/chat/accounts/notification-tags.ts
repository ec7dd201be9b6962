// A notification's tag says which account and which conversation it belongs to, also after a restart.
import { HVCHAT_NOTIFY_TAG_PREFIX } from '../../../shared/chat/chat-notify-tags';

export const slotTagPrefix = (slot: string) => `${HVCHAT_NOTIFY_TAG_PREFIX}${slot}-`;
export const slotGroup = (slot: string) => HVCHAT_NOTIFY_TAG_PREFIX + slot;

/** Without a slot it is from the time of one account. */
export type ChatRoute = { slot: string | null; conversationId: string };
export function parseHvChatTag(tag: string): ChatRoute | null {
  const parts = /^hv-chat-(?:([0-9a-f]{12})-)?([0-9a-f]{32})$/.exec(tag);
  return parts && { slot: parts[1] ?? null, conversationId: parts[2]! };
}
