// The left column: the chat list, whose rows give way to the results of a search.
import type { Chat } from '../model/chat';
import { drawShape, h } from '../page/elements';
import { createRowList, type Row, rowOfChat } from '../page/row-list';
import type { Session } from '../page/session';
import { drawChatRow, drawHeadingRow } from './chat-row';
import { drawIcon } from './icon';
import { titleOf } from './title';

const SHIFT_EVERY_MS = 200;

type Results = { chats: Chat[]; others: Chat[] };

export function createSide(session: Session, open: (chat: Chat) => void) {
  const holder = h('.rows', { role: 'grid', 'aria-label': session.say('Chat list', 'Daftar chat') });
  const scroller = h('.list', {}, holder);
  const list = createRowList({ session, scroller, holder, placedBy: 'transform' });
  const box = drawSearchBox(session);
  const query = () => (box instanceof HTMLInputElement ? box.value : box.textContent).trim();
  const cancel = h(
    'button.round',
    { 'aria-label': session.say('Cancel search', 'Batalkan pencarian'), click: clear },
    drawIcon(session, 'close', 'x-alt', 'wds-ic-close'),
  );
  const search = h('.search', { input: run }, box);
  let results: Results | null = null;
  let latestRun = 0;

  function update() {
    const rowsOf = (chats: Chat[], prefix = '') =>
      chats.map((chat) => ({
        ...rowOfChat(session, chat, () => drawChatRow(session, chat, () => open(chat))),
        key: prefix + chat.key,
      }));
    const section = (name: string, chats: Chat[]): Row[] =>
      chats.length === 0
        ? []
        : [{ key: name, look: '', draw: () => drawHeadingRow(session, name) }, ...rowsOf(chats, name)];
    list.show(
      results
        ? [
            ...section(session.say('Chats', 'Chat'), results.chats),
            ...section(session.say('Messages', 'Pesan'), results.others),
          ]
        : rowsOf(session.listed()),
    );
  }

  /** The old rows stay for a while; then come the chats, and later still the hits inside them. */
  async function run() {
    const thisRun = ++latestRun;
    const show = (next: Results | null) => {
      if (thisRun !== latestRun) return;
      results = next;
      scroller.scrollTop = 0;
      update();
    };
    if (query() === '') {
      cancel.remove();
      return show(null);
    }
    search.append(cancel);
    const { chats, others } = findChats(session.listed(), query());
    await session.late('search');
    show({ chats, others: [] });
    await session.late('search');
    show({ chats, others });
    for (let turn = 0; session.setup.shiftingResults && thisRun === latestRun; turn++) {
      show({ chats, others: [...others, session.chats.get(`chat-${100 + (turn % 200)}`)!] });
      await new Promise((resolve) => setTimeout(resolve, SHIFT_EVERY_MS));
    }
  }

  function clear() {
    if (box instanceof HTMLInputElement) box.value = '';
    else box.replaceChildren();
    void run();
  }

  const signOut = () => session.tell({ type: 'sign_in', isSignedIn: false });
  const element = h(
    'div',
    { id: 'side' },
    h(
      'header',
      {},
      h('h1', {}, session.say('Chats', 'Chat')),
      h('button.round', { 'aria-label': session.say('Log out', 'Keluar'), click: signOut }, drawShape('leave')),
    ),
    search,
    h('div', { id: 'pane-side' }, scroller),
  );
  return Object.freeze({ element, update, query });
}

function drawSearchBox(session: Session) {
  const placeholder = session.say('Search or start a new chat', 'Cari atau mulai chat baru');
  const common = { role: 'textbox', 'data-tab': 3, 'aria-label': placeholder };
  const kind = session.setup.searchBox ?? (session.isToday ? 'input' : 'editable');
  if (kind === 'none') return h('.box');
  return kind === 'input'
    ? h('input.box', { ...common, type: 'text', placeholder })
    : h('.box', { ...common, contenteditable: 'true' });
}

/**
 * A number is also found among a group's members and inside messages, however it is written there. A chat that is found
 * by its name comes again for its messages.
 */
function findChats(listed: Chat[], query: string): Results {
  const digits = /^[\d\s+()-]{4,}$/.test(query) ? query.replace(/\D/g, '') : null;
  const holds = (text: string) =>
    digits ? text.replace(/\D/g, '').includes(digits) : text.toLowerCase().includes(query.toLowerCase());
  const chats = listed.filter((chat) => holds(titleOf(chat)) || holds(chat.phone));
  const others = listed.filter(
    (chat) =>
      !(digits && chats.includes(chat)) && (chat.members.some(holds) || chat.messages.some(({ text }) => holds(text))),
  );
  return { chats, others };
}
