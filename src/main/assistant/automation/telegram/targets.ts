// How a command names a Telegram chat, and the address that opens it.
import { MAX_CHAT_CHARS } from '../../../../shared/assistant/command-payloads';
import type { ChatTarget } from '../adapter';
import { AutomationError } from '../errors';
import { tryNormalizePhone } from '../phone';

const USERNAME = /^(?:@([a-z]\w{3,31})|(?:https?:\/\/)?t\.me\/([a-z]\w{3,31})\/?)$/i;

/** A name has no address: it is found in the chat list. */
export type AddressTarget = Exclude<ChatTarget, { kind: 'name' }>;

function parseAddress(text: string): AddressTarget | null {
  const [, mentioned, linked] = USERNAME.exec(text.trim()) ?? [];
  const username = mentioned ?? linked;
  if (username) return { kind: 'username', username };
  const digits = tryNormalizePhone(text);
  return digits === null ? null : { kind: 'phone', digits };
}

export function parseSendTarget(to: string): ChatTarget {
  const target = parseAddress(to);
  if (target) return target;
  throw new AutomationError('invalid_payload', 'telegramRecipient');
}

export function parseReadTarget(chat: string): ChatTarget {
  const name = chat.trim();
  const target = parseAddress(name);
  if (target) return target;
  if (name.startsWith('@')) throw new AutomationError('invalid_payload', 'usernameInvalid');
  if (name === '' || name.length > MAX_CHAT_CHARS) throw new AutomationError('invalid_payload', 'chatNameInvalid');
  return { kind: 'name', name };
}

export const targetHash = (target: AddressTarget) =>
  target.kind === 'username'
    ? `#@${target.username}`
    : `#?tgaddr=${encodeURIComponent(`tg://resolve?phone=${target.digits}`)}`;
