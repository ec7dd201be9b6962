// A send that the send guard watches: find the chat, show the guard what stands in it, and type only once it agrees.
import type { Evidence, EvidenceBubble, WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { SendGuardExec, SendGuardRejection } from '../../send-guard/send-ticket';
import type { AutomationContext, ChatTarget, SendRequest } from '../adapter';
import { AutomationError, guardRejected, hasCode } from '../errors';
import type { PageDriver } from '../page-driver';
import { latestIncomingAt, orderStampsOf, pageClockOf } from '../time-stamps';
import { ensureApp } from './ensure-app';
import { blockedChatError, chatNotOpenError } from './failures';
import { openByName } from './open-by-name';
import { openTargetByPhone } from './open-by-phone';
import { call, goToEnd, identityOf, noteState, readState, tidyUp, tryWaitFor, waitState } from './page-calls';
import { namesNumber } from './phone-proof';
import { searchChat } from './phone-search';
import { sendInChat } from './send-in-chat';

const EVIDENCE_BUBBLES = 20;
const EVIDENCE_MS = 2_000;
const COMPOSER_MS = 5_000;

const UNVERIFIED_TEXTS = { unstable: 'resultsShifting', candidates: 'chatUncertain' } as const;

type Reached = { state: WhatsAppPageState; isNewContact: boolean };

export async function sendGuarded(
  driver: PageDriver,
  { target, text, guard, progress }: SendRequest,
  ctx: AutomationContext,
) {
  if ((await ensureApp(driver, ctx)).restricted) {
    guard.restricted('banner');
    throw new AutomationError('send_paused', 'accountRestricted');
  }
  if (target.kind === 'username') {
    throw new AutomationError('invalid_payload', 'phoneOrNameMissing');
  }

  ctx.diag?.step('search');
  const reached: Reached =
    target.kind === 'phone'
      ? await reachNumber(driver, target.digits, text, guard, ctx)
      : { state: await openByName(driver, target.name, ctx, 'send'), isNewContact: false };
  ctx.diag?.step('open_chat');
  await requireComposer(driver, reached.state, ctx);

  ctx.diag?.step('read_messages');
  const evidence = await readEvidence(driver, ctx);
  // The evidence must be this chat's. With its messages drawn, the page also tells better which chat it is.
  const state = await readState(driver, ctx, identityOf(reached.state));
  if (!state.isExpected) throw chatChangedError();
  const chat = {
    refs: referencesOf(target, state.chatTitle),
    domLastIn: evidence.lastIn,
    domInAfterOut: evidence.inAfterOut,
  };

  ctx.diag?.step('guard');
  const isNewContact = reached.isNewContact || evidence.bubbles === 0;
  if (isNewContact && !reached.isNewContact) obey(guard.newContact());
  obey(guard.checkChat(chat, text));
  obey(guard.claim(chat, text, isNewContact));
  Object.assign(progress, { chat, newContact: isNewContact });

  const reopen = (own: AutomationContext) =>
    target.kind === 'name' ? openByName(driver, target.name, own, 'send') : searchChat(driver, target.digits, own);
  const onFire = () => (progress.fired = true);
  const onRisk = () => (progress.risky = true);
  const result = await sendInChat(driver, { state, text, reopen, pace: guard.typing(), onFire, onRisk }, ctx);
  await tidyUp(ctx, async (own) => {
    if ((await call(driver, { op: 'state' }, own)).restricted) guard.restricted('banner');
  });
  return result;
}

function obey(rejection: SendGuardRejection | null) {
  if (rejection) throw guardRejected(rejection);
}

const chatChangedError = () => new AutomationError('failed', 'chatChanged');

async function reachNumber(
  driver: PageDriver,
  digits: string,
  text: string,
  guard: SendGuardExec,
  ctx: AutomationContext,
): Promise<Reached> {
  const outcome = await searchChat(driver, digits, ctx);
  if (outcome.kind === 'found') return { state: outcome.state, isNewContact: false };
  if (outcome.kind === 'unverified') throw new AutomationError('failed', UNVERIFIED_TEXTS[outcome.reason]);

  // A send that the guard would refuse anyway must not cost a reload.
  obey(guard.newContact());
  ctx.diag?.step('guard');
  obey(guard.checkChat({ refs: [digits], domLastIn: null }, text));
  ctx.diag?.step('open_chat');
  try {
    return { state: noteState(await openTargetByPhone(driver, digits, ctx, true), ctx), isNewContact: true };
  } catch (error) {
    if (hasCode(error, 'chat_not_found')) guard.newContactMissing();
    throw error;
  }
}

async function requireComposer(driver: PageDriver, state: WhatsAppPageState, ctx: AutomationContext) {
  if (!state.chatOpen) throw chatNotOpenError();
  if (state.composer) return;
  const hasFooter = ({ composer, footerBlocked }: WhatsAppPageState) => composer || footerBlocked;
  const later = noteState(await waitState(driver, ctx, hasFooter, COMPOSER_MS, 'composerLate'), ctx);
  if (!later.composer) throw blockedChatError();
}

async function readEvidence(driver: PageDriver, ctx: AutomationContext) {
  const isAtEnd = await goToEnd(driver, ctx);
  const request = { op: 'evidence', limit: EVIDENCE_BUBBLES } as const;
  const until = (reading: Evidence) => reading.bubbles.length > 0;
  const { bubbles, orderStamps, clock, idx } =
    (await tryWaitFor(driver, request, ctx, { until, maxMs: EVIDENCE_MS, intervalMs: 200 })) ??
    (await call(driver, request, ctx));
  ctx.diag?.match(idx);
  const page = { clock: pageClockOf(clock), orderStamps: orderStampsOf(orderStamps) };
  return {
    lastIn: latestIncomingAt(bubbles, ctx.now(), page),
    bubbles: bubbles.length,
    inAfterOut: isAtEnd !== null && incomingAfterLastOutgoing(bubbles),
  };
}

const incomingAfterLastOutgoing = (bubbles: readonly EvidenceBubble[]) =>
  bubbles.at(-1)?.dir === 'in' && bubbles.some(({ dir }) => dir === 'out');

/** The names under which the guard's ledger knows a chat, the primary one first. */
function referencesOf(target: ChatTarget, title: string | null): string[] {
  if (target.kind !== 'phone') return title ? [title] : [];
  return title && !namesNumber(title, target.digits) ? [target.digits, title] : [target.digits];
}
