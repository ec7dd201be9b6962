// The open chat. Closed and covered chats stay in the document, so everything is looked for inside the open one.
import type { Candidates } from '../../../shared/assistant/page-operations';
import type { TelegramPageState, TelegramSelectors } from '../../../shared/assistant/telegram-page';
import { clipCodePoints } from '../../../shared/base/cut-text';
import { all, oneVisible } from '../common/find';
import { historyOperations } from '../common/history';
import { click } from '../common/input';
import { composerOperations } from '../common/open-chat';
import { draftIn, lineOf } from '../common/text';
import { readMessage, readOutgoing } from './bubbles';
import { loginNow } from './login';

const MAY_HOLD_LINK = /\S[.:]\S/;

export function chatOperations(sel: TelegramSelectors) {
  function openChat() {
    const chat = oneVisible(sel.chat);
    return chat && oneVisible(sel.chatTitle, chat) && !oneVisible(sel.chatOpening, chat) ? chat : null;
  }
  function inChat(candidates: Candidates) {
    const chat = openChat();
    return chat && oneVisible(candidates, chat);
  }
  function bubbles() {
    const chat = openChat();
    return chat ? all(sel.bubble, chat).filter((bubble) => !bubble.classList.contains(sel.bubbleService)) : [];
  }
  function goDownButton() {
    const button = inChat(sel.goDown);
    return button?.checkVisibility({ visibilityProperty: true, opacityProperty: true }) ? button : null;
  }
  function inUse(draft: string) {
    if (inChat(sel.sendButton)?.classList.contains(sel.sendEdits)) return true;
    // The preview of a link stands in the same place, and goes with the text.
    return !MAY_HOLD_LINK.test(draft) && (openChat()?.classList.contains(sel.helperActive) ?? false);
  }
  const identity = () => ({
    title: lineOf(inChat(sel.chatTitle)),
    key: inChat(sel.chatPeer)?.getAttribute('data-peer-id') ?? null,
  });
  const history = historyOperations({
    findScroller: () => inChat(sel.scroller),
    isLoading: () => inChat(sel.historyLoading) !== null,
    bubbles,
    idOf: (bubble) => bubble.getAttribute('data-mid'),
  });
  const isAtEnd = () => goDownButton() === null && history.scrollInfo().atBottom !== false;

  return {
    ...history,
    ...composerOperations({
      identity,
      editor: () => inChat(sel.composer),
      sendButton: () => [inChat(sel.sendButton)].find((button) => button?.classList.contains(sel.sendReady)) ?? null,
      inUse,
      outgoingBubbles: () => bubbles().filter((bubble) => bubble.classList.contains(sel.bubbleOut)),
      readBubble: (bubble) => readOutgoing(sel, bubble),
    }),

    state(): TelegramPageState {
      const { title, key } = identity();
      const composer = inChat(sel.composer) !== null;
      return {
        login: loginNow(sel),
        chatOpen: title !== null,
        chatTitle: title,
        peerId: key,
        composer,
        inUse: inUse(draftIn(inChat(sel.composer))),
        inputBlocked: !composer && inChat(sel.inputBlocked) !== null,
        atEnd: isAtEnd(),
        toast: clipCodePoints(lineOf(oneVisible(sel.toast)) ?? '', 200) || null,
        hash: location.hash,
      };
    },

    messages({ limit }: { limit: number }) {
      const chat = identity().title;
      const shown = bubbles();
      const messages = shown.slice(-Math.max(1, limit)).map((bubble) => readMessage(sel, bubble, chat));
      return { chat, messages, total: shown.length };
    },

    scrollDown() {
      if (isAtEnd()) return true;
      // The button lets go of what the person reads, so it is only for a chat whose newest messages are not loaded.
      const button = history.scrollInfo().atBottom ? goDownButton() : null;
      if (button) click(button);
      history.scrollDown();
      return false;
    },
  };
}
