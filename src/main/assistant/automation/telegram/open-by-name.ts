// Opens one of the person's own chats by its title: from the chat list, or else through the search.
import type { TelegramPageState } from '../../../../shared/assistant/telegram-page';
import { AutomationError, ambiguousChatError } from '../errors';
import { pageCalls } from '../page-agent';
import { sameName } from '../text-rules';
import { pollUntil, stepTimeout, unlessTimedOut } from '../waits';
import { TELEGRAM_AGENT } from './agent';
import type { TelegramPage } from './page';

export type Purpose = 'send' | 'read';

const notFound = () => new AutomationError('chat_not_found', 'chat dengan nama itu tidak ditemukan');

/** A stranger can bear the same title, so the row's peer id counts too. */
export const showsRow = ({ chatTitle, peerId }: TelegramPageState, name: string, key: string | null) =>
  sameName(chatTitle, name) && (key === null || peerId === null || key === peerId);

/** The list draws only the rows in sight, so a send searches first: a second chat of that name may lie further down. */
export async function openByName(page: TelegramPage, name: string, purpose: Purpose): Promise<TelegramPageState> {
  const ways = [() => openRow(page, name, false), () => openThroughSearch(page, name)];
  for (const way of purpose === 'send' ? ways.reverse() : ways) {
    const state = await way();
    if (state) return state;
  }
  const state = await page.call('state'); // somebody new, whose chat the user has opened
  if (sameName(state.chatTitle, name)) return state;
  throw notFound();
}

/** Null when no row bears the name. */
async function openRow(page: TelegramPage, name: string, inSearch: boolean) {
  async function find(click: boolean) {
    const found = await page.call('findChat', { name, click, inSearch });
    if (found.matches > 1) throw ambiguousChatError();
    return found.matches === 1 ? found : null;
  }
  const row = await find(false);
  if (row === null) return null;
  const state = await page.call('state');
  if (showsRow(state, name, row.key)) return state;
  const clicked = await find(true);
  return clicked && page.waitState((now) => showsRow(now, name, clicked.key), 10_000, 'chat tidak terbuka');
}

async function openThroughSearch(page: TelegramPage, name: string) {
  const { call, context, driver } = page;
  const { signal } = context;
  try {
    if (!(await call('search', { text: name })).ok) return null;
    const hasResult = async () => (await call('findChat', { name, click: false, inSearch: true })).matches > 0;
    const wait = pollUntil(hasResult, { timeoutMs: stepTimeout(context, 6_000), intervalMs: 300, signal });
    return (await unlessTimedOut(wait, signal)) ? await openRow(page, name, true) : null;
  } finally {
    // Without the command's signal: the search closes after a cancellation too.
    await pageCalls(driver, TELEGRAM_AGENT, { timeoutMs: 3_000 })('clearSearch').catch(() => {});
  }
}
