// The sealed files of the chat accounts. What a damaged or a closed file means is for the caller to say.
import { readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import type { Secrets } from '../../../host/api';
import { attempt } from '../../../shared/base/attempt';
import { isRecord } from '../../../shared/base/identifiers';
import { hasRepeats } from '../../../shared/base/schema-rules';
import { HVCHAT_ACCOUNTS_LIMITS, isHvChatSlot } from '../../../shared/chat/account-limits';
import type { Logger } from '../../base/logging/log';
import { writeAtomic } from '../../base/storage/atomic-write';
import { RefreshToken } from '../../online/account/api/wire-formats';
import { ownerDigest } from '../../online/owner/owner-file';
import { errorCodeOf } from '../sessions/data/chat-folder';
import {
  IndexSchema,
  type LoginIndex,
  RevokeFileSchema,
  type RevokeItem,
  RevokeItemSchema,
  type SlotFile,
  SlotFileSchema,
} from './login-records';

/** What could still be read of a login in a damaged file: enough to end it at the server. */
export type Salvage = { refreshToken: string; expiresAt: number | null };
export type Loaded<Value> =
  /** "unavailable": nobody can say now. Such a file is never written over, moved or forgotten. */
  | { status: 'missing' | 'unavailable' }
  /** It was set aside. */
  | { status: 'unreadable'; salvage: Salvage | null }
  | { status: 'ok'; value: Value };
export type LoginStore = ReturnType<typeof createLoginStore>;
export type LoginStoreDeps = {
  userData: string;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  now: () => number;
  log: Logger;
  readFile?: (path: string) => Uint8Array;
};

/**
 * Picks out slot records alone. The index, the queue of revocations and files that were set aside,
 * whose names go on after ".bin", do not match.
 */
const SLOT_FILE = /^([0-9a-f]{12})\.bin$/;

/**
 * The role is part of the compared key, so one account may stand once as primary and once as
 * extra, but not twice in the same role. Extras stay below `hardMax` because the primary account
 * takes one place.
 */
const isConsistent = ({ slots }: LoginIndex) => {
  const extras = slots.filter((entry) => entry.role === 'extra');
  return (
    !hasRepeats(slots.map(({ slot }) => slot)) &&
    !hasRepeats(slots.map(({ role, digest }) => role + digest)) &&
    extras.every(({ digest, account }) => digest === ownerDigest(account.id)) &&
    extras.length < HVCHAT_ACCOUNTS_LIMITS.hardMax
  );
};

/**
 * Works on the raw value, since the schema has refused it by then. It looks under `login` first
 * and then at the top level, and takes the first refresh token of a valid form. An expiry that is
 * not a finite number becomes null, and the token is still returned.
 */
function salvageOf(raw: unknown): Salvage | null {
  for (const place of isRecord(raw) ? [raw['login'], raw] : []) {
    if (!isRecord(place) || !v.is(RefreshToken, place['refreshToken'])) continue;
    const expiresAt = place['refreshExpiresAt'];
    return { refreshToken: place['refreshToken'], expiresAt: Number.isFinite(expiresAt) ? Number(expiresAt) : null };
  }
  return null;
}

export function createLoginStore({ userData, secrets, now, log, readFile = readFileSync }: LoginStoreDeps) {
  const folder = join(userData, 'account', 'chat');
  const fileOf = (name: string) => join(folder, `${name}.bin`);
  // A keyring that throws when asked counts as closed.
  const isOpen = () => attempt(secrets.isAvailable, () => false);

  /** The login inside may still live, so a damaged file is never deleted. */
  function setAside(path: string, what: string, problem: string) {
    log.error(`${what} akun HV Chat ${problem}; disisihkan`);
    attempt(
      () => renameSync(path, `${path}.unreadable-${now()}`),
      (error) => log.warn('berkas akun HV Chat yang rusak gagal disisihkan', { errorCode: errorCodeOf(error) }),
    );
  }

  // The status decides what callers may do, so the order of the checks matters. A file is set
  // aside only after it was read with the keyring open and then failed decryption, parsing, the
  // schema or `isSound`. Trouble with reading or with the keyring gives "unavailable" and leaves
  // the file where it is.
  function load<Schema extends v.GenericSchema>(
    name: string,
    what: string,
    schema: Schema,
    isSound: (value: v.InferOutput<Schema>) => boolean = () => true,
  ): Loaded<v.InferOutput<Schema>> {
    const path = fileOf(name);
    let sealed: Uint8Array;
    try {
      // Comes before the keyring check, so a file that does not exist is reported as missing even
      // while the keyring is closed.
      if (!statSync(path, { throwIfNoEntry: false })) return { status: 'missing' };
      if (!isOpen()) return { status: 'unavailable' };
      sealed = readFile(path);
    } catch (error) {
      const code = errorCodeOf(error);
      // The file went between the look and the read.
      if (code === 'ENOENT') return { status: 'missing' };
      log.warn(`${what} akun HV Chat tidak terbaca sementara; dicoba lagi nanti`, { errorCode: code });
      return { status: 'unavailable' };
    }
    const text = attempt(
      () => secrets.decrypt(sealed),
      () => null,
    );
    if (text === null && !isOpen()) return { status: 'unavailable' }; // the keyring was closed meanwhile
    // Text that does not parse becomes null. The schema refuses that, so it takes the same way out
    // as a record of the wrong shape.
    const raw: unknown = attempt(
      () => JSON.parse(text ?? ''),
      () => null,
    );
    const checked = v.safeParse(schema, raw);
    // The checked output is returned, not the raw value, so fallbacks are already filled in: a
    // slot record with a damaged label loads as "ok" with the label null.
    if (checked.success && isSound(checked.output)) return { status: 'ok', value: checked.output };
    setAside(path, what, text === null ? 'tidak bisa didekripsi' : 'tidak valid');
    return { status: 'unreadable', salvage: salvageOf(raw) };
  }

  /** Throws when it fails. */
  function save<Schema extends v.GenericSchema>(name: string, schema: Schema, record: v.InferOutput<Schema>) {
    if (!isOpen()) throw new Error('penyimpanan aman tidak tersedia');
    // Checking, sealing and writing run in this order, so a record that the schema refuses throws
    // before the existing file is touched.
    writeAtomic(fileOf(name), secrets.encrypt(JSON.stringify(v.parse(schema, record))));
  }

  /** False: it is still there. */
  function remove(name: string) {
    try {
      // With `force`, a file that is already gone counts as removed, so an owed removal can be
      // repeated.
      rmSync(fileOf(name), { force: true });
      return true;
    } catch (error) {
      log.error('catatan akun tambahan gagal dihapus', { errorCode: errorCodeOf(error) });
      return false;
    }
  }

  // The slot becomes part of a path, so it is checked before any file is read, written or removed.
  function checkSlot(slot: string) {
    if (!isHvChatSlot(slot)) throw new Error('slot tidak sah');
    return slot;
  }

  return Object.freeze({
    isOpen,
    loadIndex: () => load('index', 'indeks', IndexSchema, isConsistent),
    saveIndex: (index: LoginIndex) => save('index', IndexSchema, index),

    // A folder that cannot be listed gives no slots. The sorting fixes the order in which records
    // are adopted: of two unlisted records for the same account, the one with the lower slot name
    // is taken first and the other is revoked.
    slotFiles: () =>
      attempt(
        () => readdirSync(folder).sort(),
        (): string[] => [],
      ).flatMap((name) => SLOT_FILE.exec(name)?.[1] ?? []),
    // The slot inside must match the file name. A record copied to another slot's name is
    // therefore unreadable there and is set aside.
    loadSlot: (slot: string) => load(checkSlot(slot), 'catatan slot', SlotFileSchema, (file) => file.slot === slot),
    saveSlot: (file: SlotFile) => save(checkSlot(file.slot), SlotFileSchema, file),
    removeSlot: (slot: string) => remove(checkSlot(slot)),

    loadRevokes(): Loaded<RevokeItem[]> {
      const loaded = load('revoke', 'pencabutan tertunda', RevokeFileSchema);
      if (loaded.status !== 'ok') return loaded;
      // The file schema leaves the items unchecked, and each is tested here by itself, so one
      // damaged item does not cost the others. If too many remain, the last ones in the list are
      // kept.
      const valid = loaded.value.items.filter((item) => v.is(RevokeItemSchema, item));
      return { status: 'ok', value: valid.slice(-HVCHAT_ACCOUNTS_LIMITS.pendingRevokesMax) };
    },
    /** False: they are only in memory. */
    saveRevokes(items: readonly RevokeItem[]): boolean {
      // An empty queue has no file. The answer is false if the old one could not be deleted.
      if (items.length === 0) return remove('revoke');
      try {
        // One invalid item makes the whole save fail, and the file from before stays.
        save('revoke', RevokeFileSchema, { v: 1, items: items.map((item) => v.parse(RevokeItemSchema, item)) });
        return true;
      } catch (error) {
        log.warn('pencabutan login chat tertunda gagal disimpan', { errorCode: errorCodeOf(error) });
        return false;
      }
    },
  });
}
