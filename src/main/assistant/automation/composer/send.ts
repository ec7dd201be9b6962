// Sends one message in the chat that an adapter has opened. From the first moment at which it may be out, the caller
// knows, and only the page's own word turns it into a failure.
import type { MessageSendResult } from '../../../../shared/assistant/command-results';
import type { ChatIdentity, ComposerOperations, OutgoingReading } from '../../../../shared/assistant/page-operations';
import { attempt } from '../../../../shared/base/attempt';
import type { TypingPlan } from '../../send-guard/send-ticket';
import type { AutomationContext } from '../adapter';
import { AutomationError, ChatChangedError, errorName } from '../errors';
import type { PageAgent } from '../page-agent';
import type { PageDriver } from '../page-driver';
import { isAltered } from '../text-rules';
import { remaining } from '../waits';
import { type ComposerPlace, type ComposerPort, createComposerPort, isEmpty, type Snapshot } from './port';
import { showsMessage, typeAndSubmit } from './submit';
import { type Reopen, tidyUp, withOwnTime } from './tidy-up';
import { composerMissing } from './typing';

export type ChatGuard = { identity?: ChatIdentity; reopen?: Reopen };
export type SendJob = {
  driver: PageDriver;
  agent: PageAgent<ComposerOperations>;
  context: AutomationContext;
  text: string;
  /** The chat's name in the result. */
  chat: string;
  /** The service's id of a message, from the id of its bubble. */
  messageIdOf: (rawId: string) => string | null | undefined;
  guard?: ChatGuard;
  pace?: TypingPlan;
  /** Called once, when the first trigger has gone to the page. */
  onFire?: () => void;
  onRisk?: () => void;
};

export async function sendInOpenChat(job: SendJob): Promise<MessageSendResult> {
  const { driver, agent, context, text, chat, guard, pace, onRisk } = job;
  const { log, diag } = context;
  const place = { driver, agent, identity: guard?.identity };
  const port = createComposerPort(place, context);
  const pending = { status: 'pending', chat } as const;

  function unsent(error: unknown): never {
    if (!(error instanceof ChatChangedError)) throw error;
    log.warn('chat berpindah sebelum pesan dikirim; pengiriman dibatalkan');
    throw new AutomationError('failed', 'chatChanged');
  }

  let hasFired = false;
  function fire() {
    if (hasFired) return;
    hasFired = true;
    diag?.step('send');
    job.onFire?.();
  }

  diag?.step('type');
  const { draft, snapshot } = await lookBefore(port).catch(unsent);
  let isSubmitted = false;
  port.mayGoOn();
  context.command.keepDraft(draft);
  try {
    try {
      const trigger = await typeAndSubmit(port, { text, snapshot, fire, pace, onRisk });
      isSubmitted = true;
      if (trigger === null) return pending;
      log.debug('pesan dikirim', { trigger });
    } catch (error) {
      if (!hasFired) unsent(error);
      if (error instanceof ChatChangedError) {
        log.warn('chat berpindah setelah kirim dipicu; hasil dilaporkan pending');
        return pending;
      }
      const isSent = await probablySent(place, context, snapshot);
      if (isSent === false) throw error;
      isSubmitted = isSent === true;
      return pending;
    }
    diag?.step('verify_sent');
    return await confirm(port, snapshot, job);
  } finally {
    const isBack = await tidyUp(place, context, { draft, text, isSubmitted, reopen: guard?.reopen });
    if (isBack) context.command.forgetDraft();
  }
}

async function lookBefore(port: ComposerPort): Promise<{ draft: string; snapshot: Snapshot }> {
  const { ok, text } = await port.run('read');
  if (!ok) throw composerMissing();
  await port.requireFree();
  const { last, count } = await port.outgoing({ knownId: null, knownCount: 0 });
  return { draft: text, snapshot: { knownId: last?.id ?? null, knownCount: count } };
}

/** False only while the page shows the message still in its box; null when the page cannot tell. */
async function probablySent(place: ComposerPlace, context: AutomationContext, snapshot: Snapshot) {
  const port = createComposerPort(place, withOwnTime(context, 6_000));
  const hasLeft = async () => (await port.outgoing(snapshot)).isNew || isEmpty(await port.run('read'));
  try {
    if (await port.settle(hasLeft, Boolean, 1_500)) return true;
    return (await port.run('frame')).handled ? await hasLeft() : null;
  } catch {
    return null;
  }
}

async function confirm(port: ComposerPort, snapshot: Snapshot, job: SendJob): Promise<MessageSendResult> {
  const { context, chat, text } = job;
  const bubble = await watchBubble(port, snapshot, text).catch((error) => {
    context.log.warn('verifikasi pengiriman terhenti; dilaporkan pending', { error: errorName(error) });
  });
  if (!bubble) return { status: 'pending', chat };
  if (bubble.status === 'error') throw new AutomationError('failed', 'messageFailed');
  const result: MessageSendResult = { status: bubble.status === 'sent' ? 'sent' : 'pending', chat };
  if (isAltered(bubble.text, text)) result.text_changed = true;
  const rawId = bubble.id;
  if (!rawId || rawId.length > 512) return result;
  attempt(
    () => context.command.onSentVerified({ rawId, chatKey: job.guard?.identity?.key ?? null, chat }),
    () => context.log.debug('pencatat gelembung terkirim gagal'),
  );
  const messageId = job.messageIdOf(rawId);
  return messageId ? { ...result, message_id: messageId } : result;
}

/** The message's bubble, with the last status that it showed in time. */
async function watchBubble(port: ComposerPort, snapshot: Snapshot, text: string) {
  const watch = (until: (reading: OutgoingReading) => boolean, maxMs: number, intervalMs: number) => {
    const limitMs = Math.max(1, Math.min(maxMs, remaining(port.context) - 250)); // the answer still needs its time
    return port.settle(() => port.outgoing(snapshot), until, limitMs, intervalMs);
  };
  const isFinal = ({ last }: OutgoingReading) => last?.status === 'sent' || last?.status === 'error';

  const first = await watch((reading) => showsMessage(reading, text), 8_000, 200);
  if (first === null) port.context.log.warn('pesan terkirim tetapi gelembung tidak terverifikasi');
  if (first === null || isFinal(first)) return first?.last;
  return ((await watch((reading) => showsMessage(reading, text) && isFinal(reading), 6_000, 250)) ?? first).last;
}
