// A refusal as an assistant gets it: the desktop's code and text, and when it makes sense to try again.
import { type Failure, mayHaveBeenSent } from '../hub/outcome';

const ADVICE = {
  soon: 'Try again in a little while.',
  later: 'Try again at the time that the message names, or else in some minutes.',
  changed_request: 'The same call fails again. Change it as the message says.',
  after_user_acts: 'Only the user can change this, in the desktop app. Tell them, and try again once they have.',
  after_contact_writes: 'Try again only after this contact has written.',
  after_checking: 'The message MAY HAVE BEEN SENT. Read the conversation before you even think of sending it again.',
  after_user_decides:
    'Do not send it again now. Once the user has decided, the message may stand in the conversation: read it first.',
  never: 'Do not try again.',
} as const;
type Retry = keyof typeof ADVICE;

const CODES: Record<Exclude<Retry, 'after_checking'>, string[]> = {
  soon: ['device_offline', 'expired', 'failed', 'timeout', 'interrupted'],
  later: ['rate_limited', 'send_paused', 'automation_disabled'],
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
    'new_contact_blocked',
  ],
  after_user_decides: ['approval_pending'],
  after_contact_writes: ['reply_window_closed', 'unanswered_limit'],
  never: ['approval_declined', 'unsupported'],
};

/** `pausedUntil` is what the service's inventory says. The other times stand only in the desktop's text. */
export function describeRefusal(type: string, failure: Failure, pausedUntil: string | null = null) {
  const known = (Object.keys(CODES) as Array<keyof typeof CODES>).find((when) => CODES[when].includes(failure.code));
  // Of a code that we do not know, we do not know that nothing was sent.
  const maybeSent = mayHaveBeenSent(type, failure) || (type === 'message.send' && !known);
  const retry: Retry = maybeSent ? 'after_checking' : (known ?? 'later');
  return {
    code: failure.code,
    message: failure.message,
    maybe_sent: maybeSent,
    retry,
    ...(failure.code === 'send_paused' && pausedUntil && { retry_at: pausedUntil }),
    advice: ADVICE[retry],
  };
}
