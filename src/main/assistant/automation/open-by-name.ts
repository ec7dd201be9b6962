// Opens one of the person's own chats by its title, in every service. It never picks one of several equal names.
import { AutomationError, ambiguousChatError } from './errors';
import { sameName } from './text-rules';

export type Purpose = 'send' | 'read';
/** `key` tells the only match from strangers with the same title, where a service has one. */
export type NamedRows = { matches: number; key?: string | null };

/** What a service's page offers for it. */
export type ChatsByName<State> = {
  /** Looks in the chat list, or in the results of the search. Clicks only the only match. */
  find(where: { click: boolean; inSearch: boolean }): Promise<NamedRows>;
  /** Answers once the results have settled; false where nothing was found. */
  search(): Promise<boolean>;
  clearSearch(): Promise<unknown>;
  state(): Promise<State>;
  waitState(until: (state: State) => boolean): Promise<State>;
  shows(state: State, key: string | null): boolean;
};

const notFound = () => new AutomationError('chat_not_found', 'chat dengan nama itu tidak ditemukan');

/** The list draws only the rows in sight, so a send searches first: a second chat of that name may lie further down. */
export async function openByName<State extends { chatTitle: string | null }>(
  chats: ChatsByName<State>,
  name: string,
  purpose: Purpose,
): Promise<State> {
  async function openRow(inSearch: boolean) {
    async function find(click: boolean) {
      const found = await chats.find({ click, inSearch });
      if (found.matches > 1) throw ambiguousChatError();
      return found.matches === 1 ? { key: found.key ?? null } : null;
    }
    const row = await find(false);
    if (row === null) return null;
    const state = await chats.state();
    if (chats.shows(state, row.key)) return state;
    const clicked = await find(true);
    return clicked && chats.waitState((now) => chats.shows(now, clicked.key));
  }

  async function openThroughSearch() {
    try {
      return (await chats.search()) ? await openRow(true) : null;
    } finally {
      await chats.clearSearch();
    }
  }

  const ways = [() => openRow(false), openThroughSearch];
  for (const way of purpose === 'send' ? ways.reverse() : ways) {
    const state = await way();
    if (state) return state;
  }
  const state = await chats.state(); // somebody new, whose chat the person has opened
  if (sameName(state.chatTitle, name)) return state;
  throw notFound();
}
