// Reads the newest messages of one chat.
import { ConversationReadPayloadSchema, DEFAULT_READ_LIMIT } from '../../../../shared/assistant/command-payloads';
import {
  type ConversationReadResult,
  ConversationReadResultSchema,
} from '../../../../shared/assistant/command-results';
import { DiagRecorder } from '../../automation/diag-recorder';
import { AutomationError } from '../../automation/errors';
import type { AutomationFrame } from './automation-frame';
import { type CommandSteps, checkPayload, sentScope } from './command-steps';
import type { CommandRun, ExecutorDeps } from './executor-deps';

export function createConversationRead(
  { sendGuard, sentBy }: ExecutorDeps,
  steps: CommandSteps,
  frame: AutomationFrame,
) {
  return async function conversationRead(run: CommandRun): Promise<ConversationReadResult> {
    const { request } = run;
    const { chat, limit = DEFAULT_READ_LIMIT } = checkPayload(ConversationReadPayloadSchema, request.payload);
    const { service, adapter } = await steps.resolveTarget(request, 'conversation.read');
    if (!steps.readsAllowed(service.id)) {
      throw new AutomationError('automation_disabled', 'readsOff');
    }
    const target = adapter.parseReadTarget(chat);
    const diag = new DiagRecorder(adapter.selectorVersion ?? '');
    const senders = request.origin === 'web' ? sentBy() : null;
    const reachPage = () => Object.assign(run, { diag, automated: service });

    const read = await frame.withDriver(run, {
      service,
      diag,
      command: {
        onRestricted: steps.restrictionSink(service.id),
        // The send guard lets the assistant answer only those who have written lately.
        onLastIncoming(name, at) {
          const names = target.kind === 'phone' ? [name, target.digits] : [name];
          steps.tell('bukti pesan masuk tidak tercatat', () => {
            for (const one of names) sendGuard().observeIncoming(service.id, one, at);
          });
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
    if (target.kind !== 'name') sendGuard().noteChatName(service.id, chat, result.chat);
    return result;
  };
}
