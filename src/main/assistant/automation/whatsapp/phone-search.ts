// Finds the chat of a phone number in the loaded page. The search also lists chats in which the number was only
// mentioned, so a result is opened and judged before it counts.
import type { SearchRow } from '../../../../shared/assistant/page-operations';
import { sameName } from '../../../../shared/assistant/same-name';
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { type ChatSearch, createChatSearch } from '../chat-search';
import { automationText } from '../error-texts';
import { AutomationError } from '../errors';
import type { PageDriver } from '../page-driver';
import { collapseWs } from '../text-rules';
import { WHATSAPP_AGENT } from './agent';
import { openRow } from './open-row';
import { call, readState } from './page-calls';
import { judgeOpenChat, namesNumber } from './phone-proof';

const SEARCH_OPEN_ATTEMPTS = 3;
const VERIFY_CANDIDATES_MAX = 2;
const ROWS_MAX = 20;

/** `none`: there is no chat with this number yet. */
export type SearchOutcome =
  | { kind: 'found'; state: WhatsAppPageState }
  | { kind: 'unverified'; reason: 'unstable' | 'candidates' }
  | { kind: 'none' };

type Row = { index: number; title: string; key: string };

export async function searchChat(driver: PageDriver, digits: string, ctx: AutomationContext): Promise<SearchOutcome> {
  ctx.diag?.step('search');
  const state = await readState(driver, ctx);
  const isTitledSo = state.chatOpen && namesNumber(state.chatTitle, digits);
  if (isTitledSo && (await judgeOpenChat(driver, state, digits, ctx)) === 'match') return { kind: 'found', state };
  const search = createChatSearch(driver, WHATSAPP_AGENT, ctx);
  try {
    if (!(await search.type(digits))) throw new AutomationError('failed', 'searchBoxMissing');
    return await pickSearchResult(driver, search, digits, ctx);
  } finally {
    await search.clear();
  }
}

async function pickSearchResult(
  driver: PageDriver,
  search: ChatSearch,
  digits: string,
  ctx: AutomationContext,
): Promise<SearchOutcome> {
  const holdsNumber = (query: string) => query.replace(/\D/g, '') === digits;
  const seen = new Set<string>();
  const tried = new Set<string>();
  let isInDoubt = false;
  let refusals = 0;
  let refusedTitle: string | null = null;

  function settle(isStable: boolean): SearchOutcome {
    if (!isStable || seen.size > tried.size) return { kind: 'unverified', reason: 'unstable' };
    return isInDoubt ? { kind: 'unverified', reason: 'candidates' } : { kind: 'none' };
  }

  for (;;) {
    const { query, rows: found, isStable } = await search.results(holdsNumber, (_, index) => index < ROWS_MAX);
    if (!holdsNumber(query)) throw new AutomationError('failed', 'searchBoxDeaf');
    const rows = withRowKeys(found);
    for (const { key } of rows) seen.add(key);
    const untried = rows.filter(({ key }) => !tried.has(key));
    const row: Row | undefined =
      untried.find(({ title }) => namesNumber(title, digits)) ??
      untried.find(({ title }) => sameName(refusedTitle, title)) ??
      untried[0];
    if (!row) return settle(isStable);

    const { index, title } = row;
    const click = async () => (await call(driver, { op: 'clickRow', index, title }, ctx)).ok;
    const state = await openRow(driver, { title, click, timeoutText: 'resultNotOpened' }, ctx);
    refusals = state ? 0 : refusals + 1;
    refusedTitle = state ? null : title;
    if (refusals === SEARCH_OPEN_ATTEMPTS) throw shiftingRowsError();
    if (!state) continue;

    tried.add(row.key);
    ctx.diag?.step('open_chat');
    const verdict = await judgeOpenChat(driver, state, digits, ctx);
    ctx.diag?.step('search');
    if (verdict === 'match') return { kind: 'found', state };
    if (verdict !== 'mismatch') isInDoubt = true;
    if (untried.length === 1) return settle(isStable);
    if (tried.size === VERIFY_CANDIDATES_MAX) return { kind: 'unverified', reason: 'candidates' };
    // Opening a chat may have ended the search.
    await search.type(digits);
  }
}

/** Rows of one title are told apart by their order. */
function withRowKeys(rows: SearchRow[]): Row[] {
  const names = rows.map(({ title }) => collapseWs(title).toLowerCase());
  return rows.map(({ title }, index) => {
    const namesakesAbove = names.slice(0, index).filter((name) => name === names[index]).length;
    return { index, title, key: `${names[index]}\0${namesakesAbove}` };
  });
}

const shiftingRowsError = () =>
  new AutomationError('failed', (lang) => automationText(lang, 'rowsShifting', { tries: SEARCH_OPEN_ATTEMPTS }));
