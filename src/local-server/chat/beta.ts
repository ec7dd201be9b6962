// Who may use the chat. While the quota is open everybody who asks gets in; otherwise they wait in line.
import { createEvent } from '../../shared/base/event';
import type { Configuration } from '../account/configuration';
import type { Frame } from '../frame/frame';
import { Refusal } from '../frame/refusal';

type Standing = 'quota' | 'invite' | 'waiting' | 'revoked';
export type Beta = ReturnType<typeof createBeta>;

export function createBeta({ database, onError }: Frame, configuration: Pick<Configuration, 'read'>) {
  database.migrate('chat_beta', [
    `CREATE TABLE chat_beta (
      place INTEGER PRIMARY KEY, accountId TEXT NOT NULL UNIQUE REFERENCES accounts ON DELETE CASCADE,
      standing TEXT NOT NULL)`,
  ]);
  const changed = createEvent<string>(onError);

  const find = (accountId: string) =>
    database.get<{ place: number; standing: Standing }>('SELECT * FROM chat_beta WHERE accountId = ?', accountId);

  function set(accountId: string, standing: Standing) {
    const sql = 'INSERT INTO chat_beta VALUES (NULL, ?, ?) ON CONFLICT DO UPDATE SET standing = excluded.standing';
    database.run(sql, accountId, standing);
    changed.emit(accountId);
  }

  function read(accountId: string) {
    const { quota_open, accounts_max } = configuration.read().chat_beta;
    if (quota_open && find(accountId)?.standing === 'waiting') set(accountId, 'quota');
    const { place = 0, standing } = find(accountId) ?? {};
    const access = standing === 'quota' || standing === 'invite';
    const waitlisted = standing === 'waiting';
    const sql = "SELECT count(*) AS position FROM chat_beta WHERE standing = 'waiting' AND place <= ?";
    const position = waitlisted ? database.get<{ position: number }>(sql, place)!.position : null;
    return {
      access,
      source: access ? standing : null,
      quota_open,
      waitlisted,
      position,
      revoked: standing === 'revoked',
      accounts_max,
    };
  }

  return Object.freeze({
    read,
    /** Throws for an account without access. */
    check(accountId: string) {
      if (!read(accountId).access) throw new Refusal(403, 'chat_beta_required', 'The chat is for members of the beta.');
    },
    join(accountId: string) {
      const standing = find(accountId)?.standing;
      if (standing === 'revoked') throw new Refusal(409, 'chat_beta_revoked', 'The access was revoked.');
      if (!standing) set(accountId, 'waiting');
      return read(accountId);
    },
    invite: (accountId: string) => set(accountId, 'invite'),
    revoke: (accountId: string) => set(accountId, 'revoked'),
    onChange: changed.on,
  });
}
