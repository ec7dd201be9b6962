// How the WhatsApp flows ask their page.
import type { ChatIdentity } from '../../../../shared/assistant/page-operations';
import type { WhatsAppOperations, WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import type { AutomationContext } from '../adapter';
import type { AutomationTextKey } from '../error-texts';
import type { AnswerOf } from '../page-agent';
import type { PageDriver } from '../page-driver';
import { stepTimeout, unlessTimedOut } from '../waits';
import { WHATSAPP_AGENT } from './agent';

const TIDY_UP_MS = 3_000;
const GO_TO_END_MS = 5_000;
/** By then the page has loaded what comes below, or shows that it is loading. */
const LOAD_MS = 300;

type Fields<Operation> = Operation extends (fields: infer Given) => unknown ? Given : never;
type WhatsAppRequest = {
  [Op in keyof WhatsAppOperations]: { op: Op } & Fields<WhatsAppOperations[Op]>;
}[keyof WhatsAppOperations];
type AnswerTo<R extends WhatsAppRequest> = AnswerOf<WhatsAppOperations[R['op']]>;

type Wait<Answer> = {
  until: (answer: Answer) => boolean;
  maxMs: number;
  intervalMs?: number;
  timeoutText?: AutomationTextKey;
};

const { fn, sel } = WHATSAPP_AGENT;

export const call = <R extends WhatsAppRequest>(driver: PageDriver, request: R, { signal }: AutomationContext) =>
  driver.evaluate<AnswerTo<R>>(fn, { ...request, sel }, { signal });

const waitFor = <R extends WhatsAppRequest>(
  driver: PageDriver,
  request: R,
  ctx: AutomationContext,
  { maxMs, ...wait }: Wait<AnswerTo<R>>,
) =>
  driver.waitFor<AnswerTo<R>>(
    fn,
    { ...request, sel },
    { ...wait, timeoutMs: stepTimeout(ctx, maxMs), signal: ctx.signal },
  );

/** Null when the wait runs out. A command without time left still fails, before the wait begins. */
export function tryWaitFor<R extends WhatsAppRequest>(
  driver: PageDriver,
  request: R,
  ctx: AutomationContext,
  wait: Wait<AnswerTo<R>>,
) {
  return unlessTimedOut(waitFor(driver, request, ctx, wait), ctx.signal);
}

/**
 * Where the person has jumped to an old message, from a quote or a search, the page does not hold the newest. Null when
 * there is too much in between.
 */
export const goToEnd = (driver: PageDriver, ctx: AutomationContext) =>
  tryWaitFor(driver, { op: 'scrollDown' }, ctx, { until: Boolean, maxMs: GO_TO_END_MS, intervalMs: LOAD_MS });

export function waitState(
  driver: PageDriver,
  ctx: AutomationContext,
  until: (state: WhatsAppPageState) => boolean,
  maxMs: number,
  timeoutText: AutomationTextKey,
) {
  return waitFor(driver, { op: 'state' }, ctx, { until, maxMs, timeoutText });
}

export async function readState(driver: PageDriver, ctx: AutomationContext, expectChat?: ChatIdentity) {
  return noteState(await call(driver, { op: 'state', expectChat }, ctx), ctx);
}

export function noteState(state: WhatsAppPageState, ctx: AutomationContext) {
  ctx.diag?.match(state.idx);
  if (state.restricted) ctx.command.onRestricted('banner');
  return state;
}

/** For work that must also be done after a cancellation: it has a time of its own, and its failure changes nothing. */
export async function tidyUp(ctx: AutomationContext, work: (ownContext: AutomationContext) => Promise<unknown>) {
  await work({ ...ctx, signal: AbortSignal.timeout(TIDY_UP_MS), deadline: ctx.now() + TIDY_UP_MS }).catch(() => {});
}

export const identityOf = ({ chatTitle, chatKey, chatAnchor, chatPane }: WhatsAppPageState): ChatIdentity => ({
  title: chatTitle,
  key: chatKey,
  ...(!chatKey && chatAnchor && { anchor: chatAnchor }),
  ...(!chatKey && !chatAnchor && chatPane && { pane: chatPane }),
});
