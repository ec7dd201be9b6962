// Reads one bubble of a chat.
import type { OutgoingBubble, PageMessage, SendStatus } from '../../../shared/assistant/page-operations';
import type { TelegramSelectors } from '../../../shared/assistant/telegram-page';
import { all, every, one } from '../common/find';
import { lineOf, norm, textOf } from '../common/text';

const textIn = (sel: TelegramSelectors, bubble: HTMLElement) =>
  textOf(one(sel.bubbleText, bubble) ?? bubble, sel.bubbleSkip);

export const readOutgoing = (sel: TelegramSelectors, bubble: HTMLElement): OutgoingBubble => ({
  id: bubble.getAttribute('data-mid'),
  text: textIn(sel, bubble),
  status: statusOf(sel, bubble),
});

export function readMessage(sel: TelegramSelectors, bubble: HTMLElement, chatTitle: string | null): PageMessage {
  const isOut = bubble.classList.contains(sel.bubbleOut);
  return {
    direction: isOut ? 'out' : 'in',
    author: isOut ? null : (authorOf(sel, bubble) ?? chatTitle),
    text: textIn(sel, bubble),
    time: timeOf(sel, bubble),
    at: Number(bubble.getAttribute('data-timestamp')) * 1_000 || null,
    id: bubble.getAttribute('data-mid'),
  };
}

function statusOf(sel: TelegramSelectors, bubble: HTMLElement): SendStatus {
  const hasAny = (classes: readonly string[]) => classes.some((name) => bubble.classList.contains(name));
  if (hasAny(sel.statusError)) return 'error';
  if (hasAny(sel.statusSent)) return 'sent';
  return hasAny(sel.statusPending) ? 'pending' : 'unknown';
}

/** Only the first bubble of a run names its writer. */
function authorOf(sel: TelegramSelectors, bubble: HTMLElement): string | null {
  const group = bubble.closest(sel.bubbleGroup);
  for (const neighbour of [bubble, ...(group ? all(sel.bubble, group) : [])]) {
    const element = one(sel.bubbleAuthor, neighbour);
    const name = lineOf(element);
    // "Forwarded from Ana" names the one who wrote it first, not the one who sent it here.
    const isFirstAuthor = neighbour.classList.contains(sel.bubbleForwarded) && lineOf(element?.parentElement) !== name;
    if (name && !isFirstAuthor) return name;
  }
  return null;
}

/** The time can be there twice, and only one of them tells the date. */
function timeOf(sel: TelegramSelectors, bubble: HTMLElement): string | null {
  const titled = every(sel.bubbleTime, bubble)
    .map((element) => element.closest('[title]'))
    .find((element) => bubble.contains(element));
  return norm(titled?.getAttribute('title')) || lineOf(one(sel.bubbleTime, bubble));
}
