// The left column: search, folder tabs and the chat list.
import { type Chat, countUnreadChats } from '../model/chat';
import { drawShape, h } from '../page/elements';
import { createRowList, rowOfChat } from '../page/row-list';
import type { Session } from '../page/session';
import { drawChatRow } from './chat-row';
import { createSearch } from './search';

export function createLeftColumn(session: Session, open: (chat: Chat) => void) {
  const holder = h('ul.chatlist');
  const scroller = h('.scrollable', {}, holder);
  const list = createRowList({ session, scroller, holder, placedBy: session.isToday ? 'top' : 'flow' });
  const badge = h('.badge');
  const tabs = h(
    'nav',
    { id: 'folders-tabs' },
    h(
      '.menu-horizontal-div-item.active',
      {},
      session.say('All chats', 'Semua obrolan'),
      session.setup.folderBadge && badge,
    ),
    h('.menu-horizontal-div-item', { hidden: true }, 'Decoy', h('.badge', {}, '77')),
  );
  const chats = h('.chatlist-container', { id: 'chatlist-container' }, tabs, scroller);

  const signOut = () => session.tell({ type: 'sign_in', isSignedIn: false });
  const leave = h(
    'button.round',
    { 'aria-label': session.say('Log out', 'Keluar'), click: signOut },
    drawShape('leave'),
  );
  const back = h(
    'button.round.sidebar-back-button',
    { 'aria-label': session.say('Back', 'Kembali'), hidden: true, click: () => search.close() },
    drawShape('back'),
  );
  const search = createSearch({
    session,
    open,
    onToggle(isOpen) {
      chats.hidden = isOpen;
      back.hidden = !isOpen;
    },
  });
  const header = h(
    '.sidebar-header',
    {},
    back,
    h('.input-search', {}, session.setup.searchBox !== 'none' && search.box),
    leave,
  );

  return Object.freeze({
    element: h('div', { id: 'column-left' }, header, chats, search.pane),
    search,
    update(isSignedIn: boolean) {
      const listed = isSignedIn ? session.listed() : [];
      list.show(listed.map((chat) => rowOfChat(session, chat, () => drawChatRow(session, chat, () => open(chat)))));
      const count = String((isSignedIn && countUnreadChats(session.chats)) || '');
      if (badge.textContent !== count) badge.textContent = count;
    },
  });
}
