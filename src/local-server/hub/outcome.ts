// How a command ended.
/** `retry_at`: an earlier try fails again. */
export type Failure = { code: string; message: string; retry_at?: string | undefined };
export type Outcome = ({ ok: true; result: unknown } | { ok: false; error: Failure }) & { diag?: unknown };

const failure = (code: string, message: string): Outcome => ({ ok: false, error: { code, message } });

/** The ends that the hub finds by itself. */
export const HUB_OUTCOMES = {
  offline: failure('device_offline', 'The desktop app is not connected; the command was not run.'),
  expired: failure('expired', 'The desktop app did not connect in time; the command was not run.'),
  unanswered: failure('timeout', 'The desktop app got the command but did not answer in time.'),
  takenBack: failure('taken_back', 'It was taken back before the desktop app had it.'),
  away: failure('interrupted', 'The desktop app was closed, or lost its connection, while it had the command.'),
  revoked: failure('permission_denied', 'The right to this was taken away; the command was not run.'),
  removedBefore: failure('device_offline', 'The device was removed; the command was not run.'),
  removedMeanwhile: failure('interrupted', 'The device was removed while it had the command.'),
};

const MAYBE_SENT_CODES = ['failed', 'timeout', 'interrupted', 'connection_lost'];

/** The message may have left in spite of the failure, so nobody may simply send it again. */
export const mayHaveBeenSent = (type: string, { code }: Failure) =>
  type === 'message.send' && MAYBE_SENT_CODES.includes(code);
