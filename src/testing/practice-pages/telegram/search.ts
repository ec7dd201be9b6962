// The search box and the pane of its results: the person's own chats, then everybody else who bears the name.
import type { Chat } from '../model/chat';
import { h } from '../page/elements';
import type { Session } from '../page/session';
import { drawChatRow } from './chat-row';

const MAX_ROWS = 30;
const RECENT_ROWS = 3;

export type SearchDeps = { session: Session; open: (chat: Chat) => void; onToggle: (isOpen: boolean) => void };

export function createSearch({ session, open, onToggle }: SearchDeps) {
  const { isToday } = session;
  const box = h('input.input-search-input', {
    type: 'text',
    placeholder: session.say('Search', 'Cari'),
  }) as HTMLInputElement;
  const own = createGroup('contacts', session.say('Chats', 'Obrolan'));
  const global = createGroup(isToday ? 'contacts' : 'globalPeers', session.say('Global search', 'Pencarian global'));
  const recent = createGroup(isToday ? 'contacts' : 'recent', session.say('Recent', 'Terbaru'));
  const pane = h(
    '.scrollable',
    { id: 'search-container', hidden: true },
    h('.search-super', {}, own.element, global.element, recent.element),
  );
  let latestRun = 0;

  /** An empty group stays in the document, hidden. */
  function createGroup(kind: string, name: string) {
    const list = h('ul.chatlist');
    const element = h(`.search-group.search-group-${kind}`, { hidden: true }, h('.search-group__name', {}, name), list);
    const show = (chats: Chat[]) => {
      element.hidden = chats.length === 0;
      list.replaceChildren(...chats.slice(0, MAX_ROWS).map((chat) => drawChatRow(session, chat, () => choose(chat))));
    };
    return { element, show };
  }

  function choose(chat: Chat) {
    if (!chat.isListed) session.tell({ type: 'misstep', misstep: 'global_result' });
    open(chat);
  }

  function showPane(isOpen: boolean) {
    pane.hidden = !isOpen;
    onToggle(isOpen);
  }

  async function run() {
    const thisRun = ++latestRun;
    const query = box.value.trim().toLowerCase().replace(/^@/, '');
    showPane(isToday || query !== '');
    if (query === '') {
      own.show([]);
      global.show([]);
      return recent.show(isToday ? session.listed().slice(0, RECENT_ROWS) : []);
    }
    const fits = ({ title, username }: Chat) => title.toLowerCase().includes(query) || username.includes(query);
    await session.late('search');
    if (thisRun !== latestRun) return;
    recent.show([]);
    global.show([]);
    own.show(session.listed().filter(fits));
    await session.late('search');
    if (thisRun === latestRun) global.show([...session.chats.values()].filter((chat) => !chat.isListed && fits(chat)));
  }

  // Today nothing listens to the box until it has had its `focus` event, which a page without the focus never gets.
  if (!isToday) box.addEventListener('input', run);
  else {
    box.addEventListener('focus', () => {
      box.addEventListener('input', run);
      if (pane.hidden) void run();
    });
  }

  return Object.freeze({
    box,
    pane,
    query: () => (pane.hidden && box.value === '' ? null : box.value),
    close() {
      latestRun++;
      box.value = '';
      box.blur();
      for (const group of [own, global, recent]) group.show([]);
      showPane(false);
    },
  });
}
