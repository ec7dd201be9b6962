// Reads the newest messages of one chat.

import { sendGuardFamily } from '../../../../shared/assistant/automation-policy';
import { ConversationReadPayloadSchema, DEFAULT_READ_LIMIT } from '../../../../shared/assistant/command-payloads';
import {
  type ConversationReadResult,
  ConversationReadResultSchema,
} from '../../../../shared/assistant/command-results';
import type { ChatTarget } from '../../automation/adapter';
import { DiagRecorder } from '../../automation/diag-recorder';
import { AutomationError } from '../../automation/errors';
import { latestIncomingAt, type PageClock } from '../../automation/whatsapp/time-stamps';
import type { AutomationFrame } from './automation-frame';
import { type CommandSteps, checkPayload, sentScope } from './command-steps';
import type { CommandRun, ExecutorDeps } from './executor-deps';

export function createConversationRead(
  { sendGuard, sentBy, now }: ExecutorDeps,
  steps: CommandSteps,
  frame: AutomationFrame,
) {
  /** The send guard lets the assistant answer only those who have written lately. */
  function noteLatestIncoming(
    id: string,
    target: ChatTarget,
    { chat, messages }: ConversationReadResult,
    clock?: PageClock,
  ) {
    const bubbles = messages.map(({ direction, time }) => ({ dir: direction, stamp: time }));
    const at = latestIncomingAt(bubbles, now(), { clock });
    if (at === null) return;
    sendGuard()?.observeIncoming(id, chat, at);
    if (target.kind === 'phone') sendGuard()?.observeIncoming(id, target.digits, at);
  }

  return async function conversationRead(run: CommandRun): Promise<ConversationReadResult> {
    const { request } = run;
    const { chat, limit = DEFAULT_READ_LIMIT } = checkPayload(ConversationReadPayloadSchema, request.payload);
    const { service, adapter } = await steps.resolveTarget(request, 'conversation.read');
    if (!steps.readsAllowed(service.id)) {
      throw new AutomationError('automation_disabled', 'otomasi baca layanan ini dimatikan sementara oleh Halvana');
    }
    const target = adapter.parseReadTarget(chat);
    const diag = new DiagRecorder(adapter.selectorVersion ?? '');
    const senders = request.origin === 'web' ? sentBy() : null;
    const reachPage = () => Object.assign(run, { diag, automated: service });
    let pageClock: PageClock | undefined;

    const read = await frame.withDriver(run, {
      service,
      diag,
      command: {
        onRestricted: steps.restrictionSink(service.id),
        onPageClock(clock) {
          pageClock = clock;
        },
        ...(senders && { sentByOf: (rawId, name) => senders.lookup(service.id, rawId, sentScope(service.type, name)) }),
      },
      exclusive: {
        type: 'conversation.read',
        givenBy: request,
        adapter,
        async fastPath(driver, context) {
          const open = await adapter.readIfOpen?.(driver, { target, limit }, context);
          if (open) reachPage();
          return open ?? null;
        },
      },
      work(driver, context) {
        reachPage();
        return adapter.readConversation(driver, { target, limit }, context);
      },
    });

    const result = steps.checkResult(ConversationReadResultSchema, read);
    if (target.kind !== 'name') sendGuard()?.noteChatName(service.id, chat, result.chat);
    if (sendGuardFamily(service.type) === 'whatsapp') {
      steps.tell('bukti pesan masuk tidak tercatat', () => noteLatestIncoming(service.id, target, result, pageClock));
    }
    return result;
  };
}
