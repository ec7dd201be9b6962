// A row of the chat list or of the search results.
import { type Chat, isUnread } from '../model/chat';
import { drawAvatar, h } from '../page/elements';
import type { Session } from '../page/session';
import { writeRowTime } from '../page/times';
import { drawIcon, drawStatus } from './icon';
import { titleOf } from './title';

const roleOfRows = (session: Session) => (session.isToday ? 'row' : 'listitem');

export const drawHeadingRow = (session: Session, text: string) =>
  h('.row.heading', { role: roleOfRows(session) }, text);

export function drawChatRow(session: Session, chat: Chat, open: () => void): HTMLElement {
  const { isToday, setup } = session;
  const last = chat.messages.at(-1);
  const titled = (dir: string, text: string) =>
    setup.untitledRows ? null : h('span.one-line', { dir, title: text }, text);
  const muted = session.say('Muted chat', 'Chat dibisukan');

  const cell = h(
    '.cell',
    { role: 'gridcell', 'data-testid': 'cell-frame-container', mousedown: isToday && open },
    drawAvatar(chat),
    h(
      '.lines',
      {},
      chat.community && h('.label', { 'data-testid': 'cell-frame-label' }, titled('auto', chat.community)),
      h(
        '.line',
        {},
        h('.name', { 'data-testid': 'cell-frame-title' }, titled('auto', titleOf(chat))),
        h('.when', { 'data-testid': 'cell-frame-primary-detail' }, last && writeRowTime(session, last.at)),
      ),
      h(
        '.line',
        {},
        h(
          '.preview',
          { 'data-testid': 'last-msg-status' },
          last && drawStatus(session, last, 'status'),
          last?.author && h('span', {}, `${last.author}:`),
          last && titled('ltr', last.text),
        ),
        chat.isMuted &&
          h('span', { 'aria-label': muted }, drawIcon(session, 'muted', 'muted', 'wds-ic-notifications-off')),
        isUnread(chat) && drawBadge(session, chat.unread),
      ),
    ),
  );
  return h('.row', { role: roleOfRows(session), click: !isToday && open }, cell);
}

function drawBadge(session: Session, unread: number) {
  if (unread === 0) return h('span.badge', { 'aria-label': session.say('Unread', 'Belum dibaca') });
  const count = unread >= 100 && unread < 1_000 ? '99+' : unread.toLocaleString('id');
  const label = session.say(`${count} unread message${unread === 1 ? '' : 's'}`, `${count} pesan belum dibaca`);
  return h('span.badge', { 'aria-label': label }, count);
}
