// Which chat is open, and where its things are.
import type { WhatsAppPageState } from '../../../shared/assistant/whatsapp-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { all, one, oneVisible } from '../common/find';
import { pressKey } from '../common/input';
import type { OpenChat } from '../common/open-chat';
import { bubbleId, bubbleStatus, bubbleText, findBubblesWithDirection, ownParts } from './bubbles';
import { titleOf } from './title';

export const openChatOf = (sel: WhatsAppSelectors): OpenChat => ({
  identity: () => ({ title: chatTitle(sel), key: chatKey(sel), pane: chatPane(sel) ?? undefined }),
  showsMessage: (id) => messageIds(sel).includes(id),
  editor: () => one(sel.main) && one(sel.composer),
  sendButton: () => one(sel.sendButton),
  // An old message is changed in a dialog, which keeps the keyboard.
  inUse: () => one(sel.answered) !== null || isWritingInDialog(sel),
  outgoingBubbles: () =>
    findBubblesWithDirection(sel).flatMap(({ bubble, direction }) => (direction === 'out' ? [bubble] : [])),
  readBubble: (bubble) => ({
    id: bubbleId(sel, bubble),
    text: bubbleText(sel, bubble),
    status: bubbleStatus(sel, bubble),
  }),
});

function isWritingInDialog(sel: WhatsAppSelectors) {
  const dialog = oneVisible(sel.dialog);
  return dialog !== null && one('[contenteditable="true"]', dialog) !== null;
}

export const chatTitle = (sel: WhatsAppSelectors) => (one(sel.main) && titleOf(one(sel.chatTitle))) || null;

export function chatPane(sel: WhatsAppSelectors): string | null {
  // Only this script's world sees what it hangs on an element.
  const main: (HTMLElement & { __hvPane?: string }) | null = one(sel.main);
  if (!main) return null;
  main.__hvPane ??= Math.random().toString(36).slice(2);
  return main.__hvPane;
}

export function messageIds(sel: WhatsAppSelectors): string[] {
  const main = one(sel.main);
  return main ? all(sel.messageRow, main).flatMap((row) => row.getAttribute('data-id') || []) : [];
}

/** Older pages write a message's id as "<own?>_<chat's address>_<id>". */
export function chatKey(sel: WhatsAppSelectors): string | null {
  for (const id of messageIds(sel)) {
    const address = /^[^_]*_([^_]*@[^_]*)_/.exec(id)?.[1];
    if (address) return address;
  }
  return null;
}

/** In a group, an incoming bubble with a tail always names its author. */
export function chatKind(sel: WhatsAppSelectors): WhatsAppPageState['chatKind'] {
  const main = one(sel.main);
  if (!main) return null;
  if (ownParts(sel, main, sel.messageAuthor).length > 0) return 'group';
  return one(sel.tailIn, main) ? 'person' : null;
}

export function closeChat(sel: WhatsAppSelectors) {
  const main = one(sel.main);
  if (main) pressKey(one(sel.composer, main) ?? main, 'Escape');
  return { ok: true, open: main !== null } as const;
}
