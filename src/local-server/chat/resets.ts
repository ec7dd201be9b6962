// The way back for who has lost every device: ask on the portal, wait, get a code there, and trade it for a token.
import { randomUUID } from 'node:crypto';
import { createAttemptLimit } from '../frame/attempt-limit';
import { DAY_MS, isoTime, MINUTE_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';
import { digestOf, newCode } from '../frame/secrets';

type Reset = {
  id: string;
  requestedAt: number;
  availableAt: number;
  codeDigest: string | null;
  codeExpiresAt: number | null;
  issuedAt: number | null;
  usedAt: number | null;
};
export type Resets = ReturnType<typeof createResets>;
export type ResetView = ReturnType<Resets['read']>;

const READY_MS = 7 * DAY_MS;
const CODE_MS = 15 * MINUTE_MS;
const ALPHABET = 'BCDFGHJKLMNPQRSTVWXZ23456789';

const digestOfCode = (typed: string) => digestOf(typed.toUpperCase().replace(/[\s-]/g, ''));
const timeOf = (atMs?: number | null) => (atMs ? isoTime(atMs) : null);

export function createResets({ database, clock }: Frame, waitMs: number) {
  database.migrate('chat_resets', [
    `CREATE TABLE chat_resets (
      accountId TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, id TEXT NOT NULL, requestedAt INTEGER NOT NULL,
      availableAt INTEGER NOT NULL, codeDigest TEXT, codeExpiresAt INTEGER, issuedAt INTEGER, usedAt INTEGER)`,
  ]);
  const guesses = createAttemptLimit(clock, { max: 5, spanMs: 10 * MINUTE_MS });

  const find = (accountId: string) =>
    database.get<Reset>(
      'SELECT * FROM chat_resets WHERE accountId = ? AND availableAt > ?',
      accountId,
      clock.now() - READY_MS,
    );
  const remove = (accountId: string) => void database.run('DELETE FROM chat_resets WHERE accountId = ?', accountId);

  function statusOf(reset: Reset | null) {
    if (!reset) return 'none';
    if (reset.issuedAt) return 'issued';
    if (clock.now() < reset.availableAt) return 'pending';
    return clock.now() < (reset.codeExpiresAt ?? 0) ? 'code_issued' : 'ready';
  }

  function findAfterWait(accountId: string) {
    const reset = find(accountId);
    const status = statusOf(reset);
    if (reset && status !== 'pending') return reset;
    const details = { status, until: timeOf(reset?.availableAt) };
    throw new Refusal(409, 'chat_reset_not_ready', 'The reset is not ready.', { details });
  }

  function checkNotIssued(reset: Reset | null) {
    const details = { since: timeOf(reset?.issuedAt) };
    if (details.since) throw new Refusal(409, 'chat_reset_already_issued', 'The reset went ahead.', { details });
  }

  return Object.freeze({
    waitMs,
    read(accountId: string) {
      const reset = find(accountId);
      return {
        status: statusOf(reset),
        requested_at: timeOf(reset?.requestedAt),
        available_at: timeOf(reset?.availableAt),
        expires_at: timeOf(reset && reset.availableAt + READY_MS),
        code_expires_at: timeOf(reset?.codeExpiresAt),
        issued_at: timeOf(reset?.issuedAt),
      } as const;
    },
    request(accountId: string) {
      if (!['none', 'issued'].includes(statusOf(find(accountId)))) return;
      remove(accountId);
      database.insert('chat_resets', {
        accountId,
        id: randomUUID(),
        requestedAt: clock.now(),
        availableAt: clock.now() + waitMs,
      });
    },
    cancel(accountId: string) {
      checkNotIssued(find(accountId));
      remove(accountId);
    },
    /** An earlier code stops working. */
    makeCode(accountId: string) {
      checkNotIssued(findAfterWait(accountId));
      const code = newCode(ALPHABET, 5);
      const sql = 'UPDATE chat_resets SET codeDigest = ?, codeExpiresAt = ? WHERE accountId = ?';
      database.run(sql, digestOfCode(code), clock.now() + CODE_MS, accountId);
      return code;
    },
    /** Answers the id for the token. The code holds until the reset is carried out, so a lost answer costs no day. */
    redeem(accountId: string, code: string) {
      const { id, codeDigest, codeExpiresAt, usedAt } = findAfterWait(accountId);
      const wasRight = guesses.count(accountId);
      if (usedAt || codeDigest !== digestOfCode(code) || clock.now() >= (codeExpiresAt ?? 0)) {
        throw new Refusal(422, 'invalid_code', 'This code is wrong, used or expired.');
      }
      wasRight();
      database.run('UPDATE chat_resets SET issuedAt = coalesce(issuedAt, ?) WHERE id = ?', clock.now(), id);
      return id;
    },
    /** True only once. */
    use: (id: string) =>
      database.run('UPDATE chat_resets SET usedAt = ? WHERE id = ? AND usedAt IS NULL', clock.now(), id) > 0,
  });
}
