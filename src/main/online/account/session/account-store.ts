// The account's files: the sealed sign-in, the installation's id, and a sealed token that is still to be revoked.
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import type { Secrets } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { RefreshToken, Uuid } from '../api/wire-formats';
import { type AccountSession, Milliseconds, SessionSchema } from './session-record';

/**
 * The sign-in and the pending revocation are sealed with secrets, while the installation's id is
 * plain JSON and needs no keyring. Reads are checked against a schema before anything is returned.
 */
export type AccountStoreDeps = {
  userData: string;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  now: () => number;
  log: Logger;
};
export type AccountStore = ReturnType<typeof createAccountStore>;
/**
 * The expiry is a moment in milliseconds, on the same clock as now, not a duration.
 */
export type PendingRevoke = { refreshToken: string; expiresAt: number };
type Loaded = { status: 'missing' | 'unavailable' | 'unreadable' } | { status: 'ok'; session: AccountSession };

const InstallSchema = v.object({ v: v.literal(1), installId: Uuid });
const PendingRevokeSchema = v.object({ v: v.literal(1), refreshToken: RefreshToken, expiresAt: Milliseconds });

export function createAccountStore({ userData, secrets, now, log }: AccountStoreDeps) {
  const credentials = join(userData, 'account', 'credentials.bin');
  const install = join(userData, 'account', 'install.json');
  const revoke = join(userData, 'account', 'revoke.bin');
  // Filled at the first request and kept for the run, so the id stays the same even if it could
  // not be written.
  let installId: string | null = null;

  // An availability check that throws counts as no keyring.
  const secureAvailable = () => attempt(secrets.isAvailable, () => false);
  // Throws when encryption or writing fails; callers decide what that means.
  const seal = (path: string, record: object) => writeAtomic(path, secrets.encrypt(JSON.stringify(record)));
  // Throws on a failed read, decryption or parse. The result is unknown until a schema has checked
  // it.
  const unseal = (path: string): unknown => JSON.parse(secrets.decrypt(readFileSync(path)));
  // A file that is not there is no error, because of force. Other failures are logged and not
  // thrown, so the file may still exist afterwards.
  const remove = (path: string) =>
    attempt(
      () => rmSync(path, { force: true }),
      (err) => log.error('berkas akun gagal dihapus', { err }),
    );

  function readOrMakeInstallId(): string {
    try {
      return v.parse(InstallSchema, JSON.parse(readFileSync(install, 'utf8'))).installId;
    } catch (err) {
      // A missing file is the normal first start and stays silent; only one that exists but cannot
      // be used is worth a warning.
      if (existsSync(install)) log.warn('id instalasi tidak terbaca; dibuat yang baru', { err });
    }
    const made = randomUUID();
    attempt(
      () => writeAtomic(install, JSON.stringify({ v: 1, installId: made })),
      (err) => log.warn('id instalasi gagal disimpan', { err }),
    );
    return made;
  }

  return Object.freeze({
    secureAvailable,
    installId() {
      installId ??= readOrMakeInstallId();
      return installId;
    },

    load(): Loaded {
      // Looked at before the keyring, so a missing sign-in is never reported as a locked one.
      if (!existsSync(credentials)) return { status: 'missing' };
      // The file stays untouched, so a later load can still succeed once the keyring opens.
      if (!secureAvailable()) return { status: 'unavailable' };
      try {
        return { status: 'ok', session: v.parse(SessionSchema, unseal(credentials)) };
      } catch (error) {
        log.error('login tersimpan tidak terbaca; disisihkan', { error: errName(error) }); // a parser quotes its input
        // Moved aside under a name such as credentials.bin.unreadable-1700000000000, or deleted if
        // that fails. Either way the next load normally reports missing instead of failing again.
        attempt(
          () => renameSync(credentials, `${credentials}.unreadable-${now()}`),
          () => remove(credentials),
        );
        return { status: 'unreadable' };
      }
    },
    /** Throws when it fails. */
    save: (session: AccountSession) => seal(credentials, v.parse(SessionSchema, session)),
    clear: () => remove(credentials),

    /** False: it was not written. */
    savePendingRevoke({ refreshToken, expiresAt }: PendingRevoke): boolean {
      // Nothing is written without a keyring, since the token must not lie on the disk in the
      // open; the caller has to keep it.
      if (!secureAvailable()) return false;
      try {
        seal(revoke, { v: 1, refreshToken, expiresAt });
        return true;
      } catch (err) {
        log.warn('pencabutan tertunda gagal disimpan', { err });
        return false;
      }
    },
    loadPendingRevoke(): PendingRevoke | null {
      // Null can also mean that the keyring is closed. The file is then kept for a later attempt.
      if (!existsSync(revoke) || !secureAvailable()) return null;
      try {
        return v.parse(PendingRevokeSchema, unseal(revoke));
      } catch {
        // A record that cannot be read or fails the schema is deleted, so it is not tried at each
        // start.
        remove(revoke);
        return null;
      }
    },
    clearPendingRevoke: () => remove(revoke),
  });
}
