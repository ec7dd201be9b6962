// Draws a history: bubbles in groups of one writer, with the days between them.
import type { Chat, Message } from '../model/chat';
import { h } from '../page/elements';
import { offerTasks } from '../page/message-menu';
import { drawText } from '../page/message-text';
import type { Session } from '../page/session';
import { daysAgo, writeDate, writeDay, writeTime } from '../page/times';
import { STATUS_SIGNS } from './chat-row';

const STATUS_CLASSES = { pending: 'is-sending', sent: 'is-sent', read: 'is-read', failed: 'is-error' };

/** A bubble stays the same element while its status and its id change. */
export function createBubbles(session: Session, chat: Chat) {
  const known = new Map<string, HTMLElement>();

  function bubbleOf(message: Message, isFirst: boolean) {
    const { id, status } = message;
    const name = message.forwardedFrom ?? (isFirst ? message.author : undefined);
    const look = [id, name, message.text].join();
    const bubble = known.get(look) ?? drawBubble(session, chat, message, name);
    known.set(look, bubble);
    bubble.dataset['mid'] = status === 'pending' || status === 'failed' ? `${id - 1}.0001` : String(id);
    if (!status) return bubble;
    bubble.className = `bubble is-out ${STATUS_CLASSES[status]}`;
    for (const sign of bubble.getElementsByClassName('tgico')) sign.textContent = STATUS_SIGNS[status];
    return bubble;
  }

  return (messages: Message[]): HTMLElement[] => {
    const blocks: HTMLElement[] = [];
    for (const [index, message] of messages.entries()) {
      const before = messages[index - 1];
      const isNewDay = !before || daysAgo(before.at) !== daysAgo(message.at);
      if (isNewDay) blocks.push(h('.bubble.service.is-date', {}, writeDay(session, message.at)));
      const isFirst = isNewDay || writerOf(before) !== writerOf(message);
      if (isFirst) blocks.push(h('.bubbles-group'));
      blocks.at(-1)?.append(bubbleOf(message, isFirst));
    }
    return blocks;
  };
}

const writerOf = ({ isNotice, status, author }: Message) => [isNotice, Boolean(status), author].join();

function drawBubble(session: Session, chat: Chat, message: Message, name: string | undefined) {
  const { quote, forwardedFrom } = message;
  if (message.isNotice) return h('.bubble.service', {}, h('.message', {}, message.text));
  const text = h('span.translatable-message');
  const readMore = drawText(session, text, message.runs ?? [{ text: message.text }]);
  // The older layout names the one who forwarded; today's only the first author.
  const shownName = forwardedFrom && !session.isToday ? (message.author ?? chat.title) : name;
  return h(
    `.bubble.is-in${forwardedFrom ? '.forwarded' : ''}`,
    {
      'data-peer-id': chat.peerId,
      'data-timestamp': Math.floor(message.at / 1_000),
      contextmenu: offerTasks(session, message, ['reply', 'edit', 'forward']),
    },
    h(
      '.bubble-content',
      {},
      shownName &&
        h(
          '.name',
          {},
          forwardedFrom && session.isToday && session.say('Forwarded from ', 'Diteruskan dari '),
          h('span.peer-title', {}, shownName),
        ),
      quote && h('.reply', {}, h('span.peer-title', {}, quote.author), h('.reply-subtitle', {}, quote.text)),
      h('.message', {}, text, readMore, drawTime(session, message)),
    ),
  );
}

/** Today it is there twice: an invisible one keeps the room free for the one that shows. */
function drawTime(session: Session, { at, status }: Message) {
  const title = `${writeDate(session, at)}, ${writeTime(session, at)}`;
  const parts = () => [h('span.i18n', {}, writeTime(session, at)), status && h('span.tgico')];
  return session.isToday
    ? h('span.time.twice', {}, ...parts(), h('.time-inner', { title }, ...parts()))
    : h('span.time', { title }, ...parts());
}
