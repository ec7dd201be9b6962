// WhatsApp's chats by their title.
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { openByName as openNamedChat, type Purpose } from '../open-by-name';
import type { PageDriver } from '../page-driver';
import { sameName } from '../text-rules';
import { call, clearSearch, noteState, readState, waitState } from './page-calls';
import { searchResults } from './search-results';

const OPEN_MS = 10_000;

export function openByName(driver: PageDriver, name: string, ctx: AutomationContext, purpose: Purpose) {
  return openNamedChat<WhatsAppPageState>(
    {
      find: (where) => call(driver, { op: 'findChat', name, ...where }, ctx),
      async search() {
        if (!(await call(driver, { op: 'search', text: name }, ctx)).ok) return false;
        const { rows } = await searchResults(driver, (query) => sameName(query, name), ctx);
        return rows.some(({ title }) => sameName(title, name));
      },
      clearSearch: () => clearSearch(driver, ctx),
      state: () => readState(driver, ctx),
      waitState: async (until) => noteState(await waitState(driver, ctx, until, OPEN_MS, 'chat tidak terbuka'), ctx),
      shows: ({ chatOpen, chatTitle }) => chatOpen && sameName(chatTitle, name),
    },
    name,
    purpose,
  );
}
