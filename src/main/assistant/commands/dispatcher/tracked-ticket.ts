// Watches a ticket of the send guard, so that it is settled exactly once, also when the executor leaves it open.
import type { CommandOutcome } from '../../../../shared/assistant/hub-command';
import type { SendGuardTicket } from '../../send-guard/send-ticket';
import type { Payload } from './payload-rules';

/** After these failures the message may have left. */
export const MAYBE_SENT_CODES: readonly string[] = ['failed', 'timeout', 'interrupted'];

export function createTrackedTicket(inner: SendGuardTicket) {
  let isSettled = false;

  function settle(end: () => void) {
    if (isSettled) return;
    isSettled = true;
    end();
  }

  const ticket = Object.freeze<SendGuardTicket>({
    ...inner,
    commit: (sent) => settle(() => inner.commit(sent)),
    release: () => settle(() => inner.release()),
  });

  return Object.freeze({
    /** For the executor. */
    ticket,
    release: ticket.release,
    /** Answers who or what has settled it. */
    finalize(outcome: CommandOutcome, { to, text }: Payload): 'executor' | 'commit' | 'release' {
      if (isSettled) return 'executor';
      const isMaybeSent = outcome.ok || MAYBE_SENT_CODES.includes(outcome.error.code);
      if (isMaybeSent) ticket.commit({ chatRef: String(to), text: String(text), newContact: false });
      else ticket.release();
      return isMaybeSent ? 'commit' : 'release';
    },
  });
}
