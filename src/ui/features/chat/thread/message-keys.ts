// Keys in the list of messages: the arrows go from one to the next, the others do something with the focused one.
import type { KeyboardEvent } from 'react';
import type { BubbleActions } from '../bubble/message-bubble';
import type { ChatMessage } from '../store/chat-store';
import { setChatState } from '../store/chat-store';
import { beginEdit } from '../store/drafts';

/** These have keys of their own. */
const OWN_KEYS = '[data-part], a, button';

/**
 * The focus may sit on something inside the row, so the search goes upwards from it.
 */
const focusedMessage = () => document.activeElement?.closest<HTMLElement>('[data-message]') ?? null;

function moveFocus(list: HTMLElement, step: -1 | 1) {
  const messages = [...list.querySelectorAll<HTMLElement>('[data-message]')];
  // Without a focused message this is -1: up then starts at the last message and down at the
  // first.
  const at = messages.indexOf(focusedMessage()!);
  // Past either end the plain index gives undefined, so the focus stays and does not wrap round.
  const next = at < 0 ? messages.at(step < 0 ? -1 : 0) : messages[at + step];
  // The browser's own scrolling is held back; the next line moves the list only as far as the row
  // needs.
  next?.focus({ preventScroll: true });
  next?.scrollIntoView({ block: 'nearest' });
}

export function handleMessageKey(
  event: KeyboardEvent<HTMLElement>,
  find: (id: string) => ChatMessage | undefined,
  { reply, openMenu }: BubbleActions,
) {
  // Links, buttons and marked parts keep their keys, and combinations such as Ctrl+R are left to
  // the host.
  if ((event.target as Element).closest(OWN_KEYS) || event.ctrlKey || event.metaKey || event.altKey) return;
  const { key, currentTarget: list } = event;
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    event.preventDefault();
    moveFocus(list, key === 'ArrowUp' ? -1 : 1);
    return;
  }
  if (key === 'Escape') {
    // Keeps handlers further up from acting on the same Escape.
    event.stopPropagation();
    // The counter is a signal: each rise asks the composer to take the focus.
    setChatState(({ composerFocus }) => ({ composerFocus: composerFocus + 1 }));
    return;
  }
  const row = focusedMessage();
  const message = row && find(row.dataset['message']!);
  // The arrows and Escape are dealt with above; what follows needs a focused message that is not
  // deleted.
  if (!message || message.kind === 'deleted') return;
  if (key === 'r') {
    event.preventDefault();
    reply(message);
  } else if (key === 'e' && message.outgoing && message.kind === 'text' && !message.localOnly) {
    event.preventDefault();
    beginEdit(message.conversation_id, message);
  } else if (key === 'Enter' || key === 'ContextMenu' || (key === 'F10' && event.shiftKey)) {
    event.preventDefault(); // or the host opens its own menu as well
    // There is no pointer position, so the menu opens at the middle of the row: left 100 and width
    // 200 give x 250 only from left 150, here 200.
    const { left, top, width, height } = row.getBoundingClientRect();
    openMenu(message, { x: left + width / 2, y: top + height / 2 });
  }
}
