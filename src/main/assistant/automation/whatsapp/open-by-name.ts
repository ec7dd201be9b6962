// Opens a chat by its title, from the list or through the search. It never picks one of several equal names.
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { AutomationError, ambiguousChatError } from '../errors';
import type { PageDriver } from '../page-driver';
import { sameName } from '../text-rules';
import { call, clearSearch, noteState, readState, tryWaitFor, waitState } from './page-calls';

const FIND_MS = 6_000;
const FIND_EVERY_MS = 300;
const OPEN_MS = 10_000;

const notFoundError = () => new AutomationError('chat_not_found', 'chat dengan nama itu tidak ditemukan');

/** Answers the state with the chat open. */
export async function openByName(driver: PageDriver, name: string, ctx: AutomationContext) {
  const lookUp = { op: 'findChat', name, click: false } as const;
  const isOpen = (state: WhatsAppPageState) => state.chatOpen && sameName(state.chatTitle, name);

  async function clickRow() {
    requireOne(await call(driver, { ...lookUp, click: true }, ctx));
    return noteState(await waitState(driver, ctx, isOpen, OPEN_MS, 'chat tidak terbuka'), ctx);
  }

  const { matches } = await call(driver, lookUp, ctx);
  if (matches > 1) throw ambiguousChatError();
  const state = await readState(driver, ctx);
  if (isOpen(state)) return state;
  if (matches === 1) return clickRow();

  try {
    if (!(await call(driver, { op: 'search', text: name }, ctx)).ok) throw notFoundError();
    const until = (found: { matches: number }) => found.matches > 0;
    requireOne(await tryWaitFor(driver, lookUp, ctx, { until, maxMs: FIND_MS, intervalMs: FIND_EVERY_MS }));
    return await clickRow();
  } finally {
    await clearSearch(driver, ctx);
  }
}

function requireOne(found: { matches: number } | null) {
  if (!found?.matches) throw notFoundError();
  if (found.matches > 1) throw ambiguousChatError();
}
