// Links that open the portal already signed in. Each works once, and only for the user of this computer whom it was made
// for: a browser that is started with one shows it to everybody here.
import { ownUser } from '../frame/caller';
import { MINUTE_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { digestOf, newSecret } from '../frame/secrets';

export type HandoffOptions = { user?: string; lifeMs?: number };
export type Handoffs = ReturnType<typeof createHandoffs>;

export function createHandoffs({ database, clock }: Frame, portal: string) {
  database.migrate('handoffs', [
    `CREATE TABLE handoffs (
      digest TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, path TEXT NOT NULL,
      expiresAt INTEGER NOT NULL)`,
    'ALTER TABLE handoffs ADD COLUMN user TEXT',
  ]);

  return Object.freeze({
    make(accountId: string, path: string, { user = ownUser, lifeMs = 2 * MINUTE_MS }: HandoffOptions = {}) {
      const [secret, expiresAt] = [newSecret(), clock.now() + lifeMs];
      database.run('DELETE FROM handoffs WHERE expiresAt <= ?', clock.now());
      database.insert('handoffs', { digest: digestOf(secret), accountId, path, user, expiresAt });
      // In the fragment, the secret stays out of request lines and referrers.
      return { url: `${portal}/auth/handoff#c=${secret}`, expiresAt };
    },
    /** Whom the link signs in; it still works afterwards. */
    accountOf: (secret: string, user: string) =>
      database.get<{ accountId: string }>(
        'SELECT accountId FROM handoffs WHERE digest = ? AND user = ? AND expiresAt > ?',
        digestOf(secret),
        user,
        clock.now(),
      )?.accountId ?? null,
    redeem: (secret: string, user: string) =>
      database.get<{ accountId: string; path: string }>(
        'DELETE FROM handoffs WHERE digest = ? AND user = ? AND expiresAt > ? RETURNING accountId, path',
        digestOf(secret),
        user,
        clock.now(),
      ),
    dropAll: (accountId: string) => void database.run('DELETE FROM handoffs WHERE accountId = ?', accountId),
  });
}
