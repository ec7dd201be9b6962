// Opens any number, also one without a chat, through the address "send?phone=". That loads the whole page anew.
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { AutomationError } from '../errors';
import type { PageDriver } from '../page-driver';
import { loadPage } from './ensure-app';
import { blockedChatError, chatNotOpenError, notLoggedInError } from './failures';
import { call, tidyUp, waitState } from './page-calls';
import { judgeChatKey, verifyPhoneInInfo } from './phone-proof';

const OPEN_MS = 45_000;
/** A chat's footer is there a moment before its composer. */
const BLOCKED_AFTER_MS = 3_000;
/** A dialog in a language that we do not know means "invalid number" once it has stayed this long. */
const REFUSED_AFTER_MS = 8_000;
/** WhatsApp mends the start of some numbers: Brazil's ninth digit, Mexico's 1. */
const UNCHANGED_LAST_DIGITS = 8;

export async function openByPhone(driver: PageDriver, digits: string, ctx: AutomationContext, needComposer: boolean) {
  await loadPage(driver, new URL(`send?phone=${digits}`, ctx.homeUrl).href, ctx);
  const isDecided = watchOutcome(needComposer, ctx.now);
  const state = await waitState(driver, ctx, isDecided, OPEN_MS, 'whatsAppNotOpened');
  if (state.login === 'logged_out') throw notLoggedInError();
  if (state.dialog === 'conflict') {
    throw new AutomationError('failed', 'whatsAppElsewhere');
  }
  if (state.dialog !== 'none') {
    await tidyUp(ctx, (own) => call(driver, { op: 'dismissDialog' }, own));
    throw new AutomationError('chat_not_found', 'numberUnknown');
  }
  if (needComposer && !state.composer) throw blockedChatError();
  return state;
}

/** For a command's target. The first chat to open could also be one that the person clicked meanwhile. */
export async function openTargetByPhone(
  driver: PageDriver,
  digits: string,
  ctx: AutomationContext,
  needComposer: boolean,
) {
  ctx.diag?.reload();
  const state = await openByPhone(driver, digits, ctx, needComposer);
  const isWanted = (phone: string) => phone.endsWith(digits.slice(-UNCHANGED_LAST_DIGITS));
  const verdict = judgeChatKey(state.chatKey, isWanted) ?? (await verifyPhoneInInfo(driver, state, isWanted, ctx));
  if (verdict === 'mismatch' || verdict === 'chat_changed') throw chatNotOpenError();
  return state;
}

function watchOutcome(needComposer: boolean, now: () => number) {
  const staysBlocked = whenLasting(BLOCKED_AFTER_MS, now);
  const staysRefused = whenLasting(REFUSED_AFTER_MS, now);
  return (state: WhatsAppPageState) => {
    const { login, dialog, chatOpen } = state;
    const showsChat = chatOpen && dialog === 'none';
    const isBlocked = staysBlocked(showsChat && state.footerBlocked);
    const isRefused = staysRefused(!chatOpen && dialog === 'other' && !state.dialogBusy && state.dialogButtons === 1);
    if (login === 'logged_out' || dialog === 'invalid_number' || dialog === 'conflict') return true;
    return (showsChat && (state.composer || !needComposer)) || isBlocked || isRefused;
  };
}

/** Is told again and again whether something holds, and answers whether it has held for longer than `ms`. */
function whenLasting(ms: number, now: () => number) {
  let since: number | null = null;
  return (holds: boolean) => {
    since = holds ? (since ?? now()) : null;
    return since !== null && now() - since > ms;
  };
}
