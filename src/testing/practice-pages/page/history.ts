// Which messages of a chat are in the document: 15 at first, and more when the person scrolls to either end.
import type { Chat, Message } from '../model/chat';
import type { Session } from './session';

const PAGE_LENGTH = 15;
const EDGE_PX = 8;

export type HistoryDeps = {
  session: Session;
  chat: Chat;
  scroller: HTMLElement;
  draw: (messages: Message[]) => void;
  showLoading: (isLoading: boolean) => void;
};

export type History = ReturnType<typeof createHistory>;

export function createHistory({ session, chat, scroller, draw, showLoading }: HistoryDeps) {
  let from = 0;
  let to = 0;
  let known = chat.messages.length;
  let isLoading = false;

  const isScrolledDown = () => scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight <= EDGE_PX;
  const isAtEnd = () => to === known && isScrolledDown();

  function redraw() {
    // With more to load there is always a way to scroll, also in a tall window.
    scroller.toggleAttribute('data-has-more', from > 0 || to < known);
    draw(chat.messages.slice(from, to));
  }

  /** Shows the messages from this place on, or the latest. */
  function jumpTo(place: number | null) {
    const lastPage = Math.max(0, known - PAGE_LENGTH);
    from = Math.min(place ?? lastPage, lastPage);
    to = Math.min(known, from + PAGE_LENGTH);
    redraw();
    scroller.scrollTop = to === known ? scroller.scrollHeight : 2 * EDGE_PX;
  }

  async function loadMore() {
    const isUpwards = from > 0 && scroller.scrollTop <= EDGE_PX;
    if (isLoading || !(isUpwards || (to < known && isScrolledDown()))) return;
    isLoading = true;
    showLoading(true);
    await session.late('history');
    isLoading = false;
    showLoading(false);
    const belowPx = scroller.scrollHeight - scroller.scrollTop;
    if (isUpwards) from = Math.max(0, from - PAGE_LENGTH);
    else to = Math.min(known, to + PAGE_LENGTH);
    redraw();
    if (isUpwards) scroller.scrollTop = scroller.scrollHeight - belowPx;
  }

  scroller.addEventListener('scroll', loadMore);
  return Object.freeze({
    jumpTo,
    isAtEnd,
    /** Where to go on when the chat is opened again; null at its end. */
    place: () => (isAtEnd() ? null : from),

    /** The chat has changed. The person's own new message always comes into sight. */
    update() {
      const [wasAtEnd, hadLatest] = [isAtEnd(), to === known];
      const hasNewOwn = chat.messages.slice(known).some(({ status }) => status);
      known = chat.messages.length;
      if (!hadLatest && hasNewOwn) return jumpTo(null);
      if (hadLatest) to = known;
      redraw();
      if (wasAtEnd || hasNewOwn) scroller.scrollTop = scroller.scrollHeight;
    },
  });
}
