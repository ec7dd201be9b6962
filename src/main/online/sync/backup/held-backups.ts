// The files that the user has chosen and not yet restored, each under a token, for a short while.
import { randomBytes } from 'node:crypto';
import type { BackupFile } from './file/read-backup';

export const BACKUP_TOKEN_TTL_MS = 600_000;
const MAX_TOKENS = 5;

export function createHeldBackups(now: () => number) {
  const held = new Map<string, { file: BackupFile; expiresAt: number }>();

  function dropExpired() {
    for (const [token, { expiresAt }] of held) if (expiresAt <= now()) held.delete(token);
  }

  return Object.freeze({
    hold(file: BackupFile): string {
      dropExpired();
      if (held.size >= MAX_TOKENS) held.delete([...held.keys()][0]!);
      const token = randomBytes(16).toString('hex');
      held.set(token, { file, expiresAt: now() + BACKUP_TOKEN_TTL_MS });
      return token;
    },
    find(token: string): BackupFile | undefined {
      dropExpired();
      return held.get(token)?.file;
    },
    /** True for the first who asks. */
    release: (token: string) => held.delete(token),
  });
}
