// A refusal as an assistant gets it: the desktop's code and text, and when it makes sense to try again.
import { type InventoryService, isSwitchedOn } from '../hub/inventories';
import { type Failure, mayHaveBeenSent } from '../hub/outcome';

const ADVICE = {
  soon: 'Try again in a little while.',
  later: 'Try again at "retry_at", or where there is none in some minutes.',
  changed_request: 'The same call fails again. Change it as the message and the details say.',
  after_user_acts: 'Only the user can change this, in the desktop app. Tell them, and try again once they have.',
  after_contact_writes: 'Try again only after this contact has written.',
  after_checking: 'The message MAY HAVE BEEN SENT. Read the conversation before you even think of sending it again.',
  after_user_decides:
    'Do not send it again now. Once the user has decided, the message may stand in the conversation: read it first.',
  never: 'Do not try again.',
} as const;
type Retry = keyof typeof ADVICE;

const CODES: Record<Exclude<Retry, 'after_checking'>, string[]> = {
  soon: ['device_offline', 'expired', 'failed', 'not_sent', 'taken_back', 'timeout', 'interrupted', 'connection_lost'],
  later: ['rate_limited', 'send_paused', 'automation_disabled', 'transfer_in_progress'],
  changed_request: [
    'invalid_payload',
    'service_not_found',
    'chat_not_found',
    'ambiguous_chat',
    'device_required',
    'duplicate_text_limit',
  ],
  after_user_acts: [
    'no_device',
    'paused',
    'permission_denied',
    'consent_required',
    'not_logged_in',
    'update_required',
    'approval_timeout',
    'chat_in_use',
    'new_contact_blocked',
  ],
  after_user_decides: ['approval_pending'],
  after_contact_writes: ['reply_window_closed', 'unanswered_limit'],
  never: ['approval_declined', 'unsupported'],
};

/** The desktop speaks the user's language, and some of its texts exist in Indonesian only. */
const IN_ENGLISH: Readonly<Record<string, string>> = {
  approval_declined: 'The user declined this message.',
  approval_pending: 'The same message still waits for the user.',
  approval_timeout: 'The user did not approve the message in time.',
  ambiguous_chat: 'Several chats have this name. Use a phone number or a Telegram @username.',
  automation_disabled: 'Halvana has switched off automation for this service for a while.',
  chat_in_use: 'The user has begun to edit, answer or forward a message in the open chat. They must finish that first.',
  chat_not_found: 'There is no chat with this name, number or username.',
  connection_lost: 'The connection to the server broke off while the call waited.',
  consent_required: 'The user has not accepted the risk of automated sending in WhatsApp yet.',
  duplicate_text_limit: 'The same text has gone to too many chats.',
  expired: 'The command was not run in time.',
  failed: 'The command failed.',
  interrupted: 'The desktop app was closed, or lost its connection, while it worked.',
  invalid_payload: 'The desktop app does not accept these values.',
  new_contact_blocked: 'This person has never written to the user, and writing to new contacts is not allowed.',
  not_logged_in: 'The user is not signed in to this service.',
  not_sent: 'It failed before anything was sent.',
  paused: 'The user has switched off control by assistants, or has locked the desktop app.',
  permission_denied: 'The user has not allowed this in this service, or has locked it.',
  rate_limited: 'Too much was asked or sent in a short time.',
  reply_window_closed: 'This contact has not written lately, and only recent writers may be answered.',
  send_paused: 'Automated sending from this service is paused.',
  service_not_found: 'There is no such service, or it is switched off.',
  taken_back: 'The message was taken back before it was typed.',
  timeout: 'No answer came in time.',
  transfer_in_progress: 'The user is moving or copying this service to another computer.',
  unanswered_limit: 'This contact has not answered the last messages.',
  unsupported: 'This service cannot do that, or this chat takes no messages.',
  update_required: 'The desktop app must be updated first.',
};

/** Of all that a tool's schema lets through, the desktop refuses only these. */
const INVALID_PAYLOAD: Readonly<Record<string, string>> = {
  'message.send': '`to` must be a phone number with country code, or in Telegram a @username. Ask the user for it.',
  'conversation.read':
    "`chat` must be a chat's name as list_unread gives it, a phone number with its country code, or in Telegram a " +
    '@username.',
};

function wordsFor(type: string, { code, message }: Failure, services: InventoryService[]) {
  const words = (code === 'invalid_payload' && INVALID_PAYLOAD[type]) || IN_ENGLISH[code] || message;
  const choices = services.filter(isSwitchedOn).map(({ account, name }) => `${account} (${name})`);
  if (code !== 'service_not_found' || choices.length === 0) return words;
  return `${words} Name one of these as "account": ${choices.join('; ')}`;
}

/** `services`: what the computer has that refused. */
export type RefusedCall = { type: string; account: string | undefined; services: InventoryService[] };

export function describeRefusal({ type, account, services }: RefusedCall, failure: Failure) {
  const pausedUntil = services.find((service) => service.account === account)?.guard?.paused_until;
  const known = (Object.keys(CODES) as Array<keyof typeof CODES>).find((when) => CODES[when].includes(failure.code));
  // Of a code that we do not know, we do not know that nothing was sent.
  const maybeSent = mayHaveBeenSent(type, failure) || (type === 'message.send' && !known);
  const retryAt = failure.retry_at ?? (failure.code === 'send_paused' ? pausedUntil : null);
  const retry: Retry = maybeSent ? 'after_checking' : (known ?? 'later');
  return {
    code: failure.code,
    message: wordsFor(type, failure, services),
    details: failure.message,
    maybe_sent: maybeSent,
    retry,
    ...(retryAt && { retry_at: retryAt }),
    advice: ADVICE[retry],
  };
}
