// Where the chat keeps the data of each account, and how its small secrets are sealed.
import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Secrets } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { isRecord } from '../../../../shared/base/identifiers';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { ownerDigest } from '../../../online/owner/owner-file';

/** What the chat needs of the system's keyring. */
export type Keyring = Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;

export const HVCHAT_DIR = 'hvchat';
/** The engine's own; the core never opens it. */
export const DB_FILE = 'hv.db';
export const IDENTITY_FILE = 'identity.bin';

export const chatFolderOf = (userData: string, accountId: string) => join(userData, HVCHAT_DIR, ownerDigest(accountId));

export const makeChatFolder = (folder: string) => void mkdirSync(folder, { recursive: true, mode: 0o700 });

export const keyringWorks = (secrets: Pick<Keyring, 'isAvailable'>) =>
  attempt(
    () => secrets.isAvailable(),
    () => false,
  );

export function writeSealed(path: string, record: object, secrets: Pick<Keyring, 'encrypt'>) {
  const sealed = secrets.encrypt(JSON.stringify(record));
  makeChatFolder(dirname(path));
  writeAtomic(path, sealed);
}

/** Null when there is no file. */
export const readIfThere = (path: string): Buffer | null =>
  attempt(
    () => readFileSync(path),
    (error) => {
      if (errorCodeOf(error) === 'ENOENT') return null;
      throw error;
    },
  );

/** Null as well for what is no regular file, or longer than that. */
export function readSmallFile(path: string, maxBytes: number): Buffer | null {
  const facts = statSync(path, { throwIfNoEntry: false });
  return facts?.isFile() && facts.size <= maxBytes ? readFileSync(path) : null;
}

/** What the log may know of a failed file operation: its message would name the path. */
export const errorCodeOf = (error: unknown): string =>
  isRecord(error) && typeof error['code'] === 'string' ? error['code'] : errName(error);
