// The tokens that let an assistant act for an account. One is shown once, when it is made.
import { randomUUID } from 'node:crypto';
import { TOKEN_PREFIXES } from '../../shared/base/token-prefixes';
import { MINUTE_MS } from '../frame/clock';
import type { Frame } from '../frame/frame';
import { digestOf, newSecret } from '../frame/secrets';

export type AssistantToken = { id: string; accountId: string; name: string; createdAt: number; usedAt: number | null };
export type AssistantTokens = ReturnType<typeof createAssistantTokens>;

const SELECT = 'SELECT id, accountId, name, createdAt, usedAt FROM assistant_tokens';

export function createAssistantTokens({ database, clock }: Frame) {
  database.migrate('assistant_tokens', [
    `CREATE TABLE assistant_tokens (
      id TEXT PRIMARY KEY, accountId TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, name TEXT NOT NULL,
      digest TEXT NOT NULL UNIQUE, createdAt INTEGER NOT NULL, usedAt INTEGER)`,
  ]);

  return Object.freeze({
    make(accountId: string, name = 'Assistant') {
      const [id, token] = [randomUUID(), newSecret(TOKEN_PREFIXES.assistant)];
      database.insert('assistant_tokens', { id, accountId, name, digest: digestOf(token), createdAt: clock.now() });
      return { id, token };
    },
    list: (accountId: string) =>
      database.all<AssistantToken>(`${SELECT} WHERE accountId = ? ORDER BY rowid`, accountId),
    /** Null for a token that is not valid. */
    use(token: string) {
      const found = database.get<AssistantToken>(`${SELECT} WHERE digest = ?`, digestOf(token));
      if (found && (found.usedAt ?? 0) < clock.now() - MINUTE_MS) {
        database.run('UPDATE assistant_tokens SET usedAt = ? WHERE id = ?', clock.now(), found.id);
      }
      return found;
    },
    revoke: (accountId: string, id: string) =>
      database.run('DELETE FROM assistant_tokens WHERE accountId = ? AND id = ?', accountId, id) > 0,
  });
}
