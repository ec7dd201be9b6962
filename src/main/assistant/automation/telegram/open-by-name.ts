// Telegram's chats by their title.
import type { TelegramPageState } from '../../../../shared/assistant/telegram-page';
import { openByName as openNamedChat, type Purpose } from '../open-by-name';
import { pageCalls } from '../page-agent';
import { sameName } from '../text-rules';
import { pollUntil, stepTimeout, unlessTimedOut } from '../waits';
import { TELEGRAM_AGENT } from './agent';
import type { TelegramPage } from './page';

/** A stranger can bear the same title, so the row's peer id counts too. */
export const showsRow = ({ chatTitle, peerId }: TelegramPageState, name: string, key: string | null) =>
  sameName(chatTitle, name) && (key === null || peerId === null || key === peerId);

export function openByName({ call, context, driver, waitState }: TelegramPage, name: string, purpose: Purpose) {
  const { signal } = context;
  return openNamedChat<TelegramPageState>(
    {
      find: (where) => call('findChat', { name, ...where }),
      async search() {
        if (!(await call('search', { text: name })).ok) return false;
        const hasResult = async () => (await call('findChat', { name, click: false, inSearch: true })).matches > 0;
        const wait = pollUntil(hasResult, { timeoutMs: stepTimeout(context, 6_000), intervalMs: 300, signal });
        return (await unlessTimedOut(wait, signal)) !== null;
      },
      // Without the command's signal: the search closes after a cancellation too.
      clearSearch: () => pageCalls(driver, TELEGRAM_AGENT, { timeoutMs: 3_000 })('clearSearch').catch(() => {}),
      state: () => call('state'),
      waitState: (until) => waitState(until, 10_000, 'chat tidak terbuka'),
      shows: (state, key) => showsRow(state, name, key),
    },
    name,
    purpose,
  );
}
