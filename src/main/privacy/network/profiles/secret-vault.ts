// The one owner of `network-secrets.bin`: proxy passwords and WireGuard configurations, sealed by the system's keyring.
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { matching } from '../../../../shared/base/schema-rules';
import { PROFILE_ID_PATTERN } from '../../../../shared/privacy/network-profile';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';
import type { SecretStore } from '../../../online/hub/device/credential-store';
import type { SecretChange } from './profile-input';

export type ProfileSecrets = { readonly password: string | null; readonly wireguardConfig: string | null };

export class SecretVaultError extends Error {
  override readonly name = 'SecretVaultError';

  constructor(readonly reason: 'unavailable' | 'unreadable') {
    super(reason === 'unavailable' ? 'penyimpanan aman tidak tersedia' : 'rahasia jaringan tidak bisa dibaca');
  }
}

/**
 * One value over its limit fails the parse of the whole file, and the secrets of every profile
 * become unreadable with it.
 */
const secret = (maxChars: number) => v.optional(v.pipe(v.string(), v.maxLength(maxChars)));
const VaultEntrySchema = v.object({ p: secret(4_096), wg: secret(65_536) });
const VaultFileSchema = v.object({
  v: v.literal(1),
  profiles: v.record(matching(PROFILE_ID_PATTERN), VaultEntrySchema),
});
type Entries = Readonly<Record<string, v.InferOutput<typeof VaultEntrySchema>>>;

export type SecretVaultOptions = {
  path: string;
  secrets: SecretStore;
  log: Pick<Logger, 'error'>;
  /** The profiles that may keep secrets; null while the list of profiles may be incomplete. */
  knownIds?: () => ReadonlySet<string> | null;
};
export type SecretVault = ReturnType<typeof createSecretVault>;

export function createSecretVault({ path, secrets, log, knownIds }: SecretVaultOptions) {
  // Null until a file has been decrypted or a change taken in; from then on `read` answers from
  // here and touches neither the file nor the keyring.
  let entries: Entries | null = null;
  let isUnreadable = false;

  const available = () =>
    attempt(
      () => secrets.isAvailable(),
      () => false,
    );

  function read(): Entries {
    if (entries) return entries;
    // A failed decryption or parse is remembered, so it is logged once and not tried again until
    // `startAnew` clears the flag. A missing keyring is not remembered: the next call asks again.
    if (isUnreadable) throw new SecretVaultError('unreadable');
    if (!existsSync(path)) return {};
    if (!available()) throw new SecretVaultError('unavailable');
    try {
      entries = v.parse(VaultFileSchema, JSON.parse(secrets.decrypt(readFileSync(path)))).profiles;
      return entries;
    } catch (error) {
      isUnreadable = true;
      // Only the name: the message of a failed parse quotes the text.
      log.error('rahasia jaringan tidak bisa dibaca; profil berkata sandi perlu diisi ulang', { err: errName(error) });
      throw new SecretVaultError('unreadable');
    }
  }

  /** The secrets in the old file are lost to their profiles from here on. */
  function startAnew(): Entries {
    attempt(
      () => renameSync(path, `${path}.unreadable-${Date.now()}`),
      () => rmSync(path, { force: true }),
    );
    isUnreadable = false;
    return {};
  }

  // Rewrites the whole file. An entry with neither value is dropped, as is one whose id is not in
  // `known`; while `known` is null or absent, no entry is dropped for its id. `changedId` passes
  // regardless, so a secret can be stored for an id that the set does not hold yet.
  function write(next: Entries, changedId: string) {
    const known = knownIds?.();
    const kept = Object.entries(next).filter(
      ([id, { p, wg }]) => (p ?? wg) !== undefined && (!known || known.has(id) || id === changedId),
    );
    if (kept.length === 0) rmSync(path, { force: true });
    else writeAtomic(path, secrets.encrypt(JSON.stringify({ v: 1, profiles: Object.fromEntries(kept) })));
  }

  // In a change, undefined keeps the old value, null deletes it and a string replaces it. With
  // both values stored, a null password and an undefined configuration leave just `wg`.
  function set(id: string, { password, wireguardConfig }: SecretChange) {
    const storesSomething = typeof password === 'string' || typeof wireguardConfig === 'string';
    // Comes before the read, so that an unreadable file is not set aside for a secret that could
    // not be encrypted anyway.
    if (storesSomething && !available()) throw new SecretVaultError('unavailable');
    // Only a change that stores something may give up an unreadable file; a mere deletion gets
    // null and leaves the file alone.
    const before = attempt(read, () => (storesSomething && isUnreadable ? startAnew() : null));
    if (!before) {
      if (storesSomething) throw new SecretVaultError('unavailable');
      return;
    }
    const old = before[id] ?? {};
    const p = password === undefined ? old.p : (password ?? undefined);
    const wg = wireguardConfig === undefined ? old.wg : (wireguardConfig ?? undefined);
    if (p === old.p && wg === old.wg) return;
    const next = { ...before, [id]: { p, wg } };
    // Without the keyring a deletion changes just the memory; the next write starts from there and
    // carries it to the file.
    if (storesSomething || available()) write(next, id);
    // Set after the write, so that a write that throws leaves the memory as it was.
    entries = next;
  }

  return Object.freeze({
    available,
    /** Throws a `SecretVaultError`. */
    get(id: string): ProfileSecrets {
      const entry = read()[id];
      return { password: entry?.p ?? null, wireguardConfig: entry?.wg ?? null };
    },
    /** A change that only deletes never fails for want of the keyring. */
    set,
    remove: (id: string) => set(id, { password: null, wireguardConfig: null }),
  });
}
