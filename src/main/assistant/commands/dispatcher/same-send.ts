// Recognises the message that an assistant sends once more, because it lost patience or asked twice at one moment.
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import { isRecord } from '../../../../shared/base/identifiers';
import { normalizeMessageText } from '../../automation/text-rules';
import { canonicalChatRef } from '../../send-guard/ledger/digests';

/** Equal for the same text to the same person. Null for all else: a person may mean to say something twice. */
export function sendKey({ type, origin, account, payload }: HubCommand): string | null {
  if (type !== 'message.send' || origin !== 'ai' || !isRecord(payload)) return null;
  const { to, text } = payload;
  if (typeof to !== 'string' || typeof text !== 'string') return null;
  return JSON.stringify([account, canonicalChatRef(to), normalizeMessageText(text)]);
}
