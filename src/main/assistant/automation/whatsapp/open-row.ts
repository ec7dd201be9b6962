// Clicks the row of a chat, and waits until that chat is open.

import { sameName } from '../../../../shared/assistant/same-name';
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import type { AutomationTextKey } from '../error-texts';
import type { PageDriver } from '../page-driver';
import { call, noteState, tryWaitFor, waitState } from './page-calls';

const OPEN_MS = 10_000;
const NAMESAKE_MS = 1_500;

export type RowToOpen = {
  title: string;
  /** False when the row was no longer in its place. */
  click: () => Promise<boolean>;
  timeoutText: AutomationTextKey;
};

/** Null when the row could not be clicked. */
export async function openRow(
  driver: PageDriver,
  { title, click, timeoutText }: RowToOpen,
  ctx: AutomationContext,
): Promise<WhatsAppPageState | null> {
  const hasTitle = (state: WhatsAppPageState) => state.chatOpen && sameName(state.chatTitle, title);
  const before = await call(driver, { op: 'state' }, ctx);
  if (!(await click())) return null;
  if (hasTitle(before)) {
    // This is the row's own chat, or a namesake that stays for a moment. Only time tells which.
    const until = ({ chatKey, chatAnchor, chatPane }: WhatsAppPageState) =>
      chatKey !== before.chatKey || chatAnchor !== before.chatAnchor || chatPane !== before.chatPane;
    await tryWaitFor(driver, { op: 'state' }, ctx, { until, maxMs: NAMESAKE_MS });
  }
  return noteState(await waitState(driver, ctx, hasTitle, OPEN_MS, timeoutText), ctx);
}
