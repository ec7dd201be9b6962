// Brings outcomes to the hub: fitted into its frames, and kept in the journal until it has acknowledged them.
import { type CommandOutcome, type HubCommand, resultFrame } from '../../../../shared/assistant/hub-command';
import { attempt } from '../../../../shared/base/attempt';
import type { DispatcherDeps } from './dispatcher-deps';
import { failuresIn } from './failures';
import type { CommandJournalRecord } from './journal-record';

export type Results = ReturnType<typeof createResults>;

export function createResults({ ports, journal, sessionId, lang, log }: DispatcherDeps) {
  const fail = failuresIn(lang);
  const isDiagAllowed = () =>
    attempt(
      () => ports.diagAllowed(),
      () => false,
    );
  const frameOf = (commandId: string, outcome: CommandOutcome) => resultFrame(commandId, outcome, isDiagAllowed());
  const send = (commandId: string, outcome: CommandOutcome) => ports.send(frameOf(commandId, outcome));

  function fit(commandId: string, outcome: CommandOutcome): CommandOutcome {
    const bytes = Buffer.byteLength(JSON.stringify(frameOf(commandId, outcome)));
    const limit = ports.maxFrameBytes();
    if (bytes <= limit) return outcome;
    log.warn('hasil terlalu besar untuk dikirim', { commandId, bytes, limit });
    return fail('failed', 'res.tooLarge', { bytes, limit });
  }

  /** False when it did not reach the disk. */
  const record = (
    { commandId, expiresAt }: HubCommand,
    receivedAt: string,
    state: CommandJournalRecord['state'],
    result?: CommandOutcome,
  ) =>
    journal.put({ commandId, state, sessionId, ...(result && { result }), resultAcked: false, expiresAt, receivedAt });

  return Object.freeze({
    fit,
    send,
    record,
    /** The answer goes out also when the journal could not keep it. False when the link is down. */
    answer(command: HubCommand, receivedAt: string, outcome: CommandOutcome): boolean {
      record(command, receivedAt, 'done', outcome);
      return send(command.commandId, outcome);
    },
    /** Today's hub may take smaller frames than the one that the result was made for. */
    resend(stored: CommandJournalRecord): boolean {
      if (!stored.result) return true;
      const result = fit(stored.commandId, stored.result);
      if (result !== stored.result) journal.put({ ...stored, result });
      return send(stored.commandId, result);
    },
  });
}
