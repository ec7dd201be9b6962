// Whether the open chat is the one of a phone number. Its title alone never says so: anybody can give a group the
// name of a number.
import type { ChatIdentity } from '../../../../shared/assistant/page-operations';
import type { DrawerReading, WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import { throwIfAborted } from '../errors';
import type { PageDriver } from '../page-driver';
import { tryNormalizePhone } from '../phone';
import { call, identityOf, tidyUp, tryWaitFor } from './page-calls';

const DRAWER_MS = 4_000;
const LATE_DRAWER_MS = 1_500;
const DRAWER_EVERY_MS = 200;

export type PhoneVerdict = 'match' | 'mismatch' | 'unknown' | 'chat_changed';
type IsWanted = (phone: string) => boolean;

export const namesNumber = (text: string | null, digits: string) => tryNormalizePhone(text) === digits;

/** The digits of a person's chat key. */
export const phoneOfKey = (key: string | null | undefined) => /^(\d{8,15})@c\.us$/.exec(key ?? '')?.[1] ?? null;

/** Null when the key does not tell: today's page shows none. */
export function judgeChatKey(key: string | null, isWanted: IsWanted): 'match' | 'mismatch' | null {
  const phone = phoneOfKey(key);
  if (phone) return isWanted(phone) ? 'match' : 'mismatch';
  return key?.endsWith('@g.us') ? 'mismatch' : null;
}

/** Judges without a click, so it often cannot be sure. */
export function isSurelyChatOf(state: WhatsAppPageState, digits: string) {
  const byKey = judgeChatKey(state.chatKey, (phone) => phone === digits);
  return byKey ? byKey === 'match' : state.chatKind === 'person' && namesNumber(state.chatTitle, digits);
}

export async function judgeOpenChat(
  driver: PageDriver,
  state: WhatsAppPageState,
  digits: string,
  ctx: AutomationContext,
): Promise<PhoneVerdict> {
  const isWanted = (phone: string) => phone === digits;
  const isTitledSo = namesNumber(state.chatTitle, digits);
  const byKey = isTitledSo ? judgeChatKey(state.chatKey, isWanted) : null;
  if (byKey) return byKey;
  const verdict = await verifyPhoneInInfo(driver, state, isWanted, ctx);
  // The drawer of somebody who was never saved need not repeat the number that is their title.
  const goesByTitle = verdict === 'unknown' && isTitledSo;
  if (verdict !== 'match' && !goesByTitle) return verdict;

  // The key and the authors are in the messages, which are drawn later than the title.
  const later = await call(driver, { op: 'state', expectChat: identityOf(state) }, ctx);
  if (!later.isExpected) return 'chat_changed';
  return judgeChatKey(later.chatKey, isWanted) ?? (goesByTitle && later.chatKind === 'group' ? 'mismatch' : 'match');
}

export async function verifyPhoneInInfo(
  driver: PageDriver,
  state: WhatsAppPageState,
  isWanted: IsWanted,
  ctx: AutomationContext,
): Promise<PhoneVerdict> {
  const drawer = await readDrawer(driver, identityOf(state), ctx);
  if (!drawer) return 'unknown';
  ctx.diag?.match(drawer.idx);
  if (!drawer.isExpected) return 'chat_changed';
  // The numbers of a group's members prove nothing.
  if (drawer.group) return 'mismatch';
  const phones = drawer.phones.flatMap((text) => tryNormalizePhone(text) ?? []);
  if (phones.length === 0) return 'unknown';
  return phones.some(isWanted) ? 'match' : 'mismatch';
}

async function readDrawer(driver: PageDriver, expectChat: ChatIdentity, ctx: AutomationContext) {
  const read = { op: 'infoDrawer', action: 'read', expectChat } as const;
  const until = ({ isExpected, group, phones }: DrawerReading) => !isExpected || group || phones.length > 0;
  let drawer: DrawerReading | null = null;
  try {
    if (!(await call(driver, { op: 'infoDrawer', action: 'open' }, ctx)).ok) return null;
    drawer =
      (await tryWaitFor(driver, read, ctx, { until, maxMs: DRAWER_MS, intervalMs: DRAWER_EVERY_MS })) ??
      (await call(driver, read, ctx).catch(() => null));
    throwIfAborted(ctx.signal);
    return drawer;
  } finally {
    await tidyUp(ctx, async (own) => {
      // A drawer that was asked for just before a cancellation is still to come.
      if (ctx.signal.aborted && !drawer) {
        await tryWaitFor(driver, read, own, { until: ({ open }) => open, maxMs: LATE_DRAWER_MS, intervalMs: 100 });
      }
      await call(driver, { op: 'infoDrawer', action: 'close' }, own);
    });
  }
}
