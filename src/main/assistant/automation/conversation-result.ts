// Makes the answer to a read from what a page showed.
import { MAX_CHAT_CHARS } from '../../../shared/assistant/command-payloads';
import {
  type ConversationMessage,
  type ConversationReadResult,
  MAX_RESULT_TEXT_CHARS,
  MAX_TIME_CHARS,
} from '../../../shared/assistant/command-results';
import type { MessagesReading } from '../../../shared/assistant/page-operations';
import { attempt } from '../../../shared/base/attempt';
import type { AutomationContext } from './adapter';
import { sessionInboxKeys } from './inbox/inbox-keys';
import { cleanOptional, cleanString } from './text-rules';

export function conversationResult(
  reading: Pick<MessagesReading, 'chat' | 'messages'>,
  limit: number,
  fallbackChat: string,
  { instanceId, command }: Pick<AutomationContext, 'instanceId' | 'command'>,
): ConversationReadResult {
  const chat = cleanString(reading.chat, MAX_CHAT_CHARS) || cleanString(fallbackChat, MAX_CHAT_CHARS);
  const messages = reading.messages.slice(-limit).map(({ direction, author, text, time, at, id }) => {
    const message: ConversationMessage = {
      direction,
      author: cleanOptional(author, MAX_CHAT_CHARS),
      text: cleanString(text, MAX_RESULT_TEXT_CHARS, true),
      time: cleanOptional(time, MAX_TIME_CHARS),
      ...(at && { at: new Date(at).toISOString() }),
    };
    if (!id) return message;
    message.key = sessionInboxKeys().messageKey(instanceId, id);
    const sender = attempt(
      () => (direction === 'out' ? command.sentByOf(id, chat) : null),
      () => null,
    );
    if (sender) message.sent_by = { kind: sender.kind, id: sender.id };
    return message;
  });
  return { chat, messages };
}
