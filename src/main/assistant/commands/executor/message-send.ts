// Sends one message, and settles its ticket by whether the message may have left.
import { MAX_CHAT_CHARS, MessageSendPayloadSchema } from '../../../../shared/assistant/command-payloads';
import { type MessageSendResult, MessageSendResultSchema } from '../../../../shared/assistant/command-results';
import { attempt } from '../../../../shared/base/attempt';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { ChatTarget, SendProgress, VerifiedSend } from '../../automation/adapter';
import { DiagRecorder } from '../../automation/diag-recorder';
import { AutomationError, guardRejected } from '../../automation/errors';
import { sessionInboxKeys } from '../../automation/inbox/inbox-keys';
import { inboxText } from '../../automation/inbox/inbox-text';
import { normalizeMessageText } from '../../automation/text-rules';
import type { SentMessage } from '../../send-guard/send-ticket';
import type { AutomationFrame } from './automation-frame';
import { type CommandSteps, checkPayload, isWhatsApp, sentScope } from './command-steps';
import type { SendRequest } from './exec-request';
import type { CommandRun, ExecutorDeps } from './executor-deps';

/** The id under which the dashboard's inbox lists the chat, where it can be known. */
function inboxIdOf({ id, type }: ServiceInstance, target: ChatTarget, { chat, chatKey }: VerifiedSend): string | null {
  if (type === 'telegram')
    return chatKey && chatKey.length <= MAX_CHAT_CHARS ? sessionInboxKeys().rowKey(id, chatKey) : null;
  const name = isWhatsApp(type) && target.kind === 'name' ? inboxText(chat, MAX_CHAT_CHARS) : '';
  return name === '' ? null : sessionInboxKeys().rowId(id, name, 0);
}

export function createMessageSend(
  { sentBy, draftSafe, onDraftLeft, log }: ExecutorDeps,
  steps: CommandSteps,
  frame: AutomationFrame,
) {
  async function send(
    run: CommandRun,
    request: SendRequest,
    onMaybeSent: (message: SentMessage) => void,
  ): Promise<MessageSendResult> {
    const { instanceId, exec: guard } = request.sendGuard;
    const { to, text: asGiven } = checkPayload(MessageSendPayloadSchema, request.payload);
    const { service, adapter } = await steps.resolveTarget(request, 'message.send');
    const text = normalizeMessageText(asGiven);
    if (text === null) throw new AutomationError('invalid_payload', 'emptyText');
    // A person at the dashboard may name a chat by its title; the assistant must be exact.
    const target = request.origin === 'web' ? adapter.parseReadTarget(to) : adapter.parseSendTarget(to);
    if (instanceId !== service.id) {
      throw new AutomationError('failed', 'otherTicket');
    }
    const diag = new DiagRecorder(adapter.selectorVersion ?? '');
    const progress: SendProgress = { fired: false, risky: false, chat: null, newContact: false };
    let verified: VerifiedSend | undefined;
    let isDelivered = false;

    function claim() {
      diag.step('guard');
      const rejection = guard.claim({ refs: [to], domLastIn: null }, text!, false);
      if (rejection) throw guardRejected(rejection);
    }

    try {
      const sent = await frame.withDriver(run, {
        service,
        diag,
        command: {
          onRestricted: steps.restrictionSink(service.id, guard),
          keepDraft(draft) {
            request.onTyping?.();
            draftSafe.keep({ commandId: request.commandId, serviceId: service.id, target, draft, text });
          },
          forgetDraft: () => draftSafe.forget(request.commandId),
          requirePermission() {
            const refusal = request.refusal?.();
            if (refusal) throw guardRejected(refusal);
          },
          onSentVerified(bubble) {
            verified = bubble;
          },
        },
        exclusive: { type: 'message.send', givenBy: request, adapter, neverReloads: adapter.guarded },
        work(driver, context) {
          Object.assign(run, { diag, automated: service });
          if (!adapter.guarded) claim();
          return adapter.sendMessage(driver, { target, text, guard, progress }, context);
        },
      });
      isDelivered = true;
      const result = steps.checkResult(MessageSendResultSchema, sent);
      if (!verified) return result;

      const { rawId, chat } = verified;
      steps.tell('jurnal "dikirim oleh" gagal dicatat', () =>
        sentBy()?.record(request.commandId, service.id, rawId, sentScope(service.type, chat)),
      );
      const chatId = request.origin === 'web' ? inboxIdOf(service, target, verified) : null;
      return chatId === null ? result : { ...result, chat_id: chatId };
    } finally {
      if (isDelivered || progress.fired || progress.risky) {
        onMaybeSent({ chatRef: progress.chat?.refs[0] ?? to, text, newContact: progress.newContact });
      }
    }
  }

  return async function messageSend(run: CommandRun, request: SendRequest): Promise<MessageSendResult> {
    const ticket = request.sendGuard;
    let maybeSent: SentMessage | undefined;
    try {
      return await send(run, request, (message) => {
        maybeSent = message;
        run.isMaybeSent = true;
      });
    } finally {
      attempt(
        () => (maybeSent ? ticket.commit(maybeSent) : ticket.release()),
        (err) => log.error('tiket pagar kirim gagal diselesaikan', { err }),
      );
      const left = draftSafe.find(request.commandId);
      if (left) onDraftLeft(left);
    }
  };
}
