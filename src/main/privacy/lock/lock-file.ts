// `lock.json`: the secret's record and all that the lock must still know after a restart.
import { readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../shared/base/attempt';
import { validPinLength } from '../../../shared/privacy/lock-rules';
import type { LockStatus } from '../../../shared/privacy/lock-status';
import type { Logger } from '../../base/logging/log';
import { JsonStore, type PersistentFailure } from '../../base/storage/json-store';
import { decodeB64, HASH_BYTES, LOCK_SCRYPT, SALT_BYTES, type SecretRecord } from './secret-record';

export const LOCK_FILE_NAME = 'lock.json';
export const lockFilePath = (userData: string) => join(userData, LOCK_FILE_NAME);

export const MAX_FAILED_ATTEMPTS = 1_000_000;
const COMMIT_ATTEMPTS = 2;
const DAMAGE_REMEMBERED_MS = 30 * 86_400_000;

const whole = (min: number, max = Number.MAX_SAFE_INTEGER) =>
  v.pipe(v.number(), v.integer(), v.minValue(min), v.maxValue(max));
const textOrNull = (max: number) => v.optional(v.nullable(v.pipe(v.string(), v.maxLength(max))), null);

export const LockFileSchema = v.object({
  version: v.optional(v.literal(1), 1),
  method: v.optional(v.nullable(v.picklist(['pin', 'password'])), null),
  algo: v.optional(v.literal('scrypt'), 'scrypt'),
  N: v.optional(whole(1), LOCK_SCRYPT.N),
  r: v.optional(whole(1), LOCK_SCRYPT.r),
  p: v.optional(whole(1), LOCK_SCRYPT.p),
  salt: textOrNull(256),
  hash: textOrNull(256),
  failedAttempts: v.optional(whole(0, MAX_FAILED_ATTEMPTS), 0),
  lastFailureAt: textOrNull(64),
  lockedAt: textOrNull(64),
  /** What was left of the pause: a clock set forward while the application is closed does not end it. */
  blockRemainingMs: v.optional(v.nullable(whole(0, 86_400_000)), null),
  privacyHoldAt: textOrNull(64),
  // Only a convenience of the pad, so a bad value must not cost the secret.
  pinLength: v.optional(
    v.pipe(
      v.unknown(),
      v.transform((length) => (validPinLength(length) ? length : null)),
    ),
    null,
  ),
});
export type LockFileContent = v.InferOutput<typeof LockFileSchema>;

export const NO_FAILURES = { failedAttempts: 0, lastFailureAt: null, blockRemainingMs: null } as const;

export const toStoredTime = (at: number) => new Date(at).toISOString();
/** A time that does not parse counts as absent. */
export function parseStoredTime(text: string | null): number | null {
  const at = Date.parse(text ?? '');
  return Number.isNaN(at) ? null : at;
}

/** The bounds keep a forged file from making an unlock cheap, or endless. */
export function secretRecordOf({ method, algo, N, r, p, salt, hash }: LockFileContent): SecretRecord | null {
  const isCostValid = [14, 15, 16, 17].includes(Math.log2(N)) && r <= 16 && p <= 4;
  if (method === null || salt === null || hash === null || !isCostValid) return null;
  return decodeB64(salt, SALT_BYTES) && decodeB64(hash, HASH_BYTES) ? { method, algo, N, r, p, salt, hash } : null;
}

function hasRecentDamagedCopy(path: string, now: number): boolean {
  const names = attempt(
    () => readdirSync(dirname(path)),
    () => [],
  );
  return names.some((name) => {
    const [, original, at] = /^(.*)\.(?:corrupt|unreadable)-(\d{10,16})$/.exec(name) ?? [];
    return original === basename(path) && now - Number(at) < DAMAGE_REMEMBERED_MS;
  });
}

export type LockFileDeps = { path: string; log: Logger; onPersistentFailure?: (failure: PersistentFailure) => void };
export type LockFile = ReturnType<typeof openLockFile>;

export function openLockFile({ path, log, onPersistentFailure }: LockFileDeps) {
  const store = new JsonStore<LockFileContent>({
    path,
    schema: LockFileSchema,
    defaults: () => v.parse(LockFileSchema, {}),
    debounceMs: 0,
    onError: (err, context) => log.warn(context, { err }),
    onPersistentFailure,
  });
  let record = secretRecordOf(store.get());
  if (!record && store.get().method !== null) log.warn('rekaman kunci di lock.json tidak valid; kunci tidak aktif');

  return Object.freeze({
    get: () => store.get(),
    /** Null: no secret is set. */
    record: () => record,
    hasSecret: () => record !== null,
    isReadOnly: () => store.isReadOnly(),
    flush: () => store.flush(),

    /** Holds for this run even when the disk refuses it. */
    change(fields: Partial<LockFileContent>) {
      const next = { ...store.get(), ...fields };
      if (JSON.stringify(next) !== JSON.stringify(store.get())) store.set(next);
    },

    /** For a change of the secret, which counts only once it is on the disk. */
    commit(fields: Partial<LockFileContent>): boolean {
      for (let tries = 0; tries < COMMIT_ATTEMPTS; tries++) {
        if (!store.trySet({ ...store.get(), ...fields })) continue;
        record = secretRecordOf(store.get());
        return true;
      }
      return false;
    },

    /** Why a secret that should be there is not. A file that is simply gone is how a forgotten one is reset. */
    findProblem(now: number): LockStatus['problem'] {
      if (store.loadProblem() === 'unreadable') return 'file_unreadable';
      const isDamaged = store.loadProblem() !== null || store.get().method !== null || hasRecentDamagedCopy(path, now);
      return isDamaged ? 'file_corrupt' : undefined;
    },
  });
}
