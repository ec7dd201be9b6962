// The chat that the person had open: noted before a command, and put back after it.
import type { PersonsChat } from '../../../../shared/assistant/page-operations';
import { sameName } from '../../../../shared/assistant/same-name';
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import { type AutomationContext, isUnderHome } from '../adapter';
import type { PageDriver } from '../page-driver';
import { openByName } from './open-by-name';
import { openByPhone } from './open-by-phone';
import { call, identityOf, tryWaitFor } from './page-calls';
import { phoneOfKey } from './phone-proof';

const CLOSE_MS = 1_500;
const REOPEN_MS = 5_000;
const MAX_ROWS = 100; // more than the list draws at a time

export async function currentChat(driver: PageDriver, ctx: AutomationContext): Promise<PersonsChat | null> {
  if (!isUnderHome(driver.url(), ctx.homeUrl)) return null;
  const state = await call(driver, { op: 'state' }, ctx);
  return state.chatOpen ? { ...identityOf(state), place: await call(driver, { op: 'place' }, ctx) } : null;
}

export async function restoreChat(
  driver: PageDriver,
  { place, ...chat }: PersonsChat,
  ctx: AutomationContext,
  mayReload: boolean,
) {
  const isBack = ({ chatOpen, isExpected }: WhatsAppPageState) => chatOpen && isExpected;
  if (isBack(await call(driver, { op: 'state', expectChat: chat }, ctx))) {
    if (place) await call(driver, { op: 'goTo', place }, ctx);
    return;
  }

  const { title } = chat;
  // Opening a namesake's chat would tell its sender that the messages were read.
  const mayClick = title ? !(await hasUnread(driver, title, ctx)) : false;
  const matches = title ? (await call(driver, { op: 'findChat', name: title, click: mayClick }, ctx)).matches : null;
  let hasNamesakes = (matches ?? 0) > 1;
  // A chat that is opened again has another pane. Then its title must do, unless others bear it too.
  const read = () => ({ op: 'state', expectChat: hasNamesakes ? chat : { ...chat, pane: undefined } }) as const;
  const digits = phoneOfKey(chat.key);
  if (matches === 1 && mayClick) {
    // The caller looks at once, and would close the command's chat just as the person's is about to open.
    await tryWaitFor(driver, read(), ctx, { until: isBack, maxMs: REOPEN_MS, intervalMs: 100 });
  } else if (digits && mayReload) {
    await openByPhone(driver, digits, ctx, false);
  } else if (title && !hasNamesakes) {
    // The list holds only the rows near the screen. As for a send, the chat must surely be the only one of that name.
    await openByName(driver, title, ctx, 'send').catch(() => {
      hasNamesakes = true;
    });
  }

  // The person must not go on writing to a namesake, whom the caller could not tell from their own chat.
  const last = await call(driver, read(), ctx);
  if (!isBack(last) && sameName(last.chatTitle, title)) await closeChat(driver, ctx);
}

async function hasUnread(driver: PageDriver, title: string, ctx: AutomationContext) {
  const list = await call(driver, { op: 'chatList', limit: MAX_ROWS }, ctx);
  return 'rows' in list && list.rows.some(({ chat, unread }) => unread > 0 && sameName(chat, title));
}

export async function closeChat(driver: PageDriver, ctx: AutomationContext) {
  if (!(await currentChat(driver, ctx))) return;
  const closes = () =>
    tryWaitFor(driver, { op: 'state' }, ctx, { until: ({ chatOpen }) => !chatOpen, maxMs: CLOSE_MS });
  await call(driver, { op: 'closeChat' }, ctx);
  if (await closes()) return;
  if (await driver.press('Escape', { signal: ctx.signal })) await closes();
}
