// A row of the chat list or of the search results.
import { type Chat, isUnread } from '../model/chat';
import { drawAvatar, drawShape, h } from '../page/elements';
import type { Session } from '../page/session';
import { writeRowTime } from '../page/times';

export const STATUS_SIGNS = { pending: '◷', sent: '✓', read: '✓✓', failed: '!' };

export function drawChatRow(session: Session, chat: Chat, open: () => void): HTMLElement {
  const { isToday, setup } = session;
  const last = chat.messages.at(-1);
  const sign = last?.status && h('span.tgico', {}, STATUS_SIGNS[last.status]);
  const badge = isUnread(chat) && drawBadge(session, chat);
  const preview = last ? [last.author && `${last.author}: `, last.text] : [chat.username && `@${chat.username}`];
  return h(
    `a.row.chatlist-chat${chat.isMuted ? '.is-muted' : ''}`,
    { 'data-peer-id': chat.peerId, [isToday ? 'mousedown' : 'click']: open },
    drawAvatar(chat),
    h(
      '.row-lines',
      {},
      h(
        '.dialog-title',
        {},
        h(
          '.user-title',
          {},
          !setup.untitledRows && h('span.peer-title.one-line', { 'data-peer-id': chat.peerId }, chat.title),
          chat.isMuted && h(isToday ? 'span.dialog-muted-icon' : 'span.tgico-muted', {}, drawShape('muted')),
        ),
        h(
          '.dialog-title-details',
          {},
          (sign || isToday) && h('span.message-status.sending-status', {}, sign),
          h('span.message-time', {}, last && writeRowTime(session, last.at)),
        ),
      ),
      h(
        '.dialog-subtitle',
        {},
        h('.row-subtitle', {}, h('span.one-line', {}, ...preview), !isToday && badge),
        isToday && badge,
      ),
    ),
  );
}

function drawBadge({ isToday }: Session, { unread, unreadSign, isMuted }: Chat) {
  const count = !isToday
    ? unread.toLocaleString('id')
    : unread < 1_000
      ? `${unread}`
      : `${Math.floor(unread / 100) / 10}K`;
  const text = isToday && unreadSign === 'mention' ? '@' : unread > 0 && count;
  return h(
    `.badge.unread.dialog-subtitle-badge.dialog-subtitle-badge-unread${isMuted && !isToday ? '.badge-gray' : ''}`,
    {},
    text,
  );
}
