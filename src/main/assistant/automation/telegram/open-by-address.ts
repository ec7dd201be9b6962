// Opens the chat of a user name or a phone number. The page never says whose chat it shows, so that must be deduced.
import type { TelegramPageState } from '../../../../shared/assistant/telegram-page';
import { AutomationError, chatInUseError } from '../errors';
import { identityText, notLoggedIn, type TelegramPage } from './page';
import { type AddressTarget, targetHash } from './targets';

const MAX_REMEMBERED = 500;
const MAX_OPENINGS = 3;

/** The chat that each address has opened, the oldest first. */
const opened = new Map<string, string | null>();
const targetKey = ({ context }: TelegramPage, target: AddressTarget) =>
  `${context.instanceId}|${targetHash(target).toLowerCase()}`;

export const uncertainChat = () => new AutomationError('failed', 'openChatUncertain');

export const showsTarget = (page: TelegramPage, target: AddressTarget, state: TelegramPageState) =>
  state.chatOpen && opened.get(targetKey(page, target)) === identityText(state);

export async function openTarget(page: TelegramPage, target: AddressTarget): Promise<TelegramPageState> {
  const shown = await page.call('state');
  if (showsTarget(page, target, shown)) return shown;
  const hash = targetHash(target);
  let last: string | null = null;
  for (let opening = 0; opening < MAX_OPENINGS; opening++) {
    const state = await openOnce(page, hash);
    // A chat that somebody opened meanwhile changes the address. So does the page itself, to its own name for the
    // target: then the proof is that the same chat comes twice.
    if (state.hash.toLowerCase() === hash.toLowerCase() || identityText(state) === last) {
      remember(targetKey(page, target), identityText(state));
      return state;
    }
    last = identityText(state);
  }
  throw uncertainChat();
}

function remember(key: string, identity: string | null) {
  opened.delete(key);
  opened.set(key, identity);
  if (opened.size > MAX_REMEMBERED) opened.delete(opened.keys().next().value!);
}

async function openOnce(page: TelegramPage, hash: string): Promise<TelegramPageState> {
  const { now } = page.context;
  await page.closeChats();
  await page.tryWaitState(({ toast }) => toast === null, 4_000); // a new refusal would read the same as the last
  const before = await page.goTo(hash, 30_000);
  const previous = identityText(before);
  let seen: { identity: string | null; sinceMs: number } | null = null;

  function isDecided(state: TelegramPageState) {
    if (state.login === 'logged_out') return true;
    const identity = identityText(state);
    if (seen?.identity !== identity) seen = { identity, sinceMs: now() };
    if (identity === null) return state.toast !== null && state.toast !== before.toast;
    // A chat that was on its way before ours shows for a moment under our address.
    return now() - seen.sinceMs > (identity === previous ? 4_000 : 200);
  }

  const state = await page.waitState(isDecided, 20_000, 'telegramNotOpened');
  if (state.login === 'logged_out') throw notLoggedIn();
  if (!state.chatOpen) throw new AutomationError('chat_not_found', 'addressUnknown');
  // Such a chat was not closed before, so nothing tells whether the address has led to it.
  if (identityText(state) === previous) throw state.inUse ? chatInUseError() : uncertainChat();
  return state;
}
