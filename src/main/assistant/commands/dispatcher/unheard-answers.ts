// Keeps the answers to messages, for a sender who had left before the answer was there. A program that lost patience asks
// again with the same words, and must hear what became of them instead of sending them twice.
import type { HubCommand } from '../../../../shared/assistant/hub-command';
import type { CommandJob } from './command-job';
import type { RunEnd } from './command-run';
import { sendKey } from './same-send';
import { MAYBE_SENT_CODES } from './tracked-ticket';

const KEPT_MS = 600_000;

/** `hearers`: the commands whose senders have waited for it, as far as we know. */
type Answer = { end: RunEnd; until: number; hearers: Set<string> };

/** After any other failure another try does no harm. */
const isFinal = ({ outcome }: RunEnd) =>
  outcome.ok || outcome.error.code === 'approval_declined' || MAYBE_SENT_CODES.includes(outcome.error.code);

export function createUnheardAnswers(now: () => number) {
  const kept = new Map<string, Answer>();

  function forgetOld() {
    for (const [key, { until }] of kept) if (until <= now()) kept.delete(key);
  }

  return Object.freeze({
    keep(job: CommandJob, end: RunEnd) {
      forgetOld();
      const key = sendKey(job.command);
      if (key === null || !isFinal(end)) return;
      const hearers = [job, ...job.repeats].filter(({ isAbandoned }) => !isAbandoned);
      const ids = hearers.map(({ command }) => command.commandId);
      kept.set(key, { end, until: now() + KEPT_MS, hearers: new Set(ids) });
    },
    /** The news that somebody has left can cross the answer on its way. */
    noteAbandoned(commandId: string) {
      for (const { hearers } of kept.values()) hearers.delete(commandId);
    },
    /** Null where somebody has heard it: who then asks again means a new message. */
    take(command: HubCommand): RunEnd | null {
      forgetOld();
      const key = sendKey(command) ?? '';
      const found = kept.get(key);
      if (found?.hearers.size === 0) {
        found.hearers.add(command.commandId);
        return found.end;
      }
      kept.delete(key);
      return null;
    },
    clear: () => kept.clear(),
  });
}
