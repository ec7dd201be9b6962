// Keeps the answer to a message whose sender had left before it came. A program that lost patience asks again with the
// same words, and must hear what became of them instead of sending them twice.
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import type { RunEnd } from './command-run';
import { sendKey } from './same-send';
import { MAYBE_SENT_CODES } from './tracked-ticket';

const KEPT_MS = 600_000;

/** After any other failure another try does no harm. */
const isFinal = ({ outcome }: RunEnd) =>
  outcome.ok || outcome.error.code === 'approval_declined' || MAYBE_SENT_CODES.includes(outcome.error.code);

export function createUnheardAnswers(now: () => number) {
  const kept = new Map<string, { end: RunEnd; until: number }>();

  function forgetOld() {
    for (const [key, { until }] of kept) if (until <= now()) kept.delete(key);
  }

  return Object.freeze({
    keep(command: HubCommand, end: RunEnd) {
      forgetOld();
      const key = sendKey(command);
      if (key !== null && isFinal(end)) kept.set(key, { end, until: now() + KEPT_MS });
    },
    /** Only once: who has heard it and asks again means a new message. */
    take(command: HubCommand): RunEnd | null {
      forgetOld();
      const key = sendKey(command) ?? '';
      const found = kept.get(key)?.end ?? null;
      kept.delete(key);
      return found;
    },
    clear: () => kept.clear(),
  });
}
