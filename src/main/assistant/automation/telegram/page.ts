// Telegram's page for the length of one command: the steps that all flows are made of.
import type { TelegramPageState } from '../../../../shared/assistant/telegram-page';
import { type AutomationContext, isUnderHome } from '../adapter';
import type { AutomationTextKey } from '../error-texts';
import { AutomationError } from '../errors';
import { pageCalls } from '../page-agent';
import type { PageDriver } from '../page-driver';
import { perEvalTimeout, pollUntil, stepTimeout, unlessTimedOut } from '../waits';
import { TELEGRAM_AGENT } from './agent';

/** Chats can lie above each other, and Escape closes only the top one. */
const MAX_LAYERS = 8;

export type TelegramPage = ReturnType<typeof telegramPageOf>;
type Condition = (state: TelegramPageState) => boolean;

export const notLoggedIn = () => new AutomationError('not_logged_in', 'telegramSignedOut');

/** Two states show the same chat when these are equal; null when none is open. */
export const identityText = ({ chatOpen, peerId, chatTitle }: TelegramPageState) =>
  chatOpen ? `${peerId ?? ''}|${chatTitle}` : null;

export function telegramPageOf(driver: PageDriver, context: AutomationContext) {
  const { signal, homeUrl, diag } = context;
  const call = pageCalls(driver, TELEGRAM_AGENT, { signal });
  const isAtHome = () => isUnderHome(driver.url(), homeUrl);
  const navigate = (url: string, maxMs: number) =>
    driver.navigate(url, { timeoutMs: stepTimeout(context, maxMs), signal });

  function waitState(until: Condition, maxMs: number, timeoutText?: AutomationTextKey) {
    const timeoutMs = stepTimeout(context, maxMs);
    const ask = pageCalls(driver, TELEGRAM_AGENT, { signal, timeoutMs: perEvalTimeout(timeoutMs) });
    return pollUntil(() => ask('state'), { until, timeoutMs, signal, timeoutText });
  }
  const tryWaitState = (until: Condition, maxMs: number) => unlessTimedOut(waitState(until, maxMs), signal);

  return Object.freeze({
    driver,
    context,
    call,
    isAtHome,
    waitState,
    tryWaitState,

    async ensureApp() {
      diag?.step('ensure_app');
      if (!isAtHome()) await navigate(homeUrl, 45_000);
      const state = await waitState(({ login }) => login !== 'loading', 40_000, 'telegramNotLoaded');
      if (state.login === 'logged_in') return state;
      diag?.step('detect_login');
      throw notLoggedIn();
    },

    /** Answers the state just before the page was asked. */
    async goTo(hash: string, maxMs: number) {
      const withHash = (fragment: string) => new URL(fragment, homeUrl).href;
      if (driver.url() === withHash(hash)) await navigate(withHash('#'), 10_000); // the same fragment again does nothing
      const before = await call('state');
      await navigate(withHash(hash), maxMs);
      return before;
    },

    /** Answers whether none is left open. Escape would end what the person has begun in a chat, so that one stays. */
    async closeChats() {
      let state: TelegramPageState | null = await call('state');
      for (let layer = 0; state?.chatOpen && !state.inUse && layer < MAX_LAYERS; layer++) {
        const top: string | null = identityText(state);
        await call('closeChat');
        state = await tryWaitState((now) => identityText(now) !== top, 1_500);
      }
      return state?.chatOpen === false;
    },
  });
}
