// WhatsApp's page function: all that the core reads or does in that page.
import type { WhatsAppOperations } from '../../../shared/assistant/whatsapp-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { chatListOperations } from '../common/chat-list-watch';
import { all, one, oneVisible } from '../common/find';
import { historyOperations } from '../common/history';
import { composerOperations } from '../common/open-chat';
import { definePageFunction } from '../common/page-function';
import { bubbleId, findBubbles } from './bubbles';
import { readChatList } from './chat-list';
import { clickRow, findChat, readSearchRows, scrollToRow } from './chat-rows';
import { operateDrawer } from './drawer';
import { readEvidence, readMessages } from './messages';
import { closeChat, openChatOf } from './open-chat';
import { clearSearch, search } from './search-box';
import { dismissDialog, readState } from './state';

export default definePageFunction(
  (sel: WhatsAppSelectors): WhatsAppOperations => ({
    ...composerOperations(openChatOf(sel)),
    ...historyOperations({
      findScroller: () => one(sel.messageScroller),
      isLoading: () => oneVisible(sel.historyLoading) !== null,
      bubbles: () => findBubbles(sel),
      idOf: (bubble) => bubbleId(sel, bubble),
    }),
    ...chatListOperations({
      root: () => one(sel.chatListRoot),
      rows: () => all(sel.chatRow),
      attributes: ['aria-label', 'title', 'class', 'data-icon', 'data-testid'],
      read: (limit, gen) => readChatList(sel, limit, gen),
    }),
    state: ({ expectChat }) => readState(sel, expectChat),
    messages: ({ limit }) => readMessages(sel, limit),
    evidence: ({ limit }) => readEvidence(sel, limit),
    dismissDialog: () => dismissDialog(sel),
    infoDrawer: ({ action, expectChat }) => operateDrawer(sel, action, expectChat),
    closeChat: () => closeChat(sel),
    findChat: (request) => findChat(sel, request),
    search: ({ text }) => ({ ok: search(sel, text) }),
    clearSearch: () => ({ ok: clearSearch(sel) }),
    searchRows: () => readSearchRows(sel),
    scrollToRow: ({ place }) => ({ ok: scrollToRow(sel, place) }),
    clickRow: ({ index, title }) => ({ ok: clickRow(sel, index, title) }),
  }),
);
