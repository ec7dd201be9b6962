// What the updater remembers from one run to the next.
import { join } from 'node:path';
import * as v from 'valibot';
import { APP_VERSION_PATTERN, isRecord } from '../../../../shared/base/identifiers';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { RELEASE_KID_PATTERN, RELEASE_LIMITS, UPDATE_REJECT_REASONS } from '../../../../shared/online/release-manifest';
import type { Logger } from '../../../base/logging/log';
import { JsonStore } from '../../../base/storage/json-store';
import { readSeenAnnouncements } from './seen-announcements';

const REJECTION_REPEAT_MS = 24 * 60 * 60_000;

const shortText = v.pipe(v.string(), v.minLength(1), v.maxLength(64));
const time = v.pipe(
  v.string(),
  v.maxLength(64),
  v.check((text) => !Number.isNaN(Date.parse(text))),
);
const appVersion = matching(APP_VERSION_PATTERN);
/** A field that is damaged costs no other. */
const orNull = <Schema extends v.GenericSchema>(schema: Schema) => v.fallback(v.nullable(schema), null);
const anyList = v.optional(v.unknown(), []);

const versionFields = {
  seenVersion: orNull(v.pipe(v.string(), v.maxLength(64))),
  notifiedVersion: orNull(v.pipe(v.string(), v.maxLength(64))),
};
const Rejection = v.object({ version: shortText, reason: v.picklist(UPDATE_REJECT_REASONS), at: time });
const MemorySchema = v.object({
  v: v.literal(2),
  ...versionFields,
  seenAnnouncements: v.pipe(anyList, v.transform(readSeenAnnouncements)),
  snooze: orNull(v.object({ version: appVersion, until: time })),
  lastRunVersion: orNull(appVersion),
  lastCheckAt: orNull(time),
  revokedReleaseKids: v.pipe(
    anyList,
    v.transform((raw) => mergeRevokedKids([], Array.isArray(raw) ? raw : []).list),
  ),
  lastRejected: orNull(Rejection),
  /** The digest of the file that has failed its trial here. A mended one may have the same version. */
  unstartableRelease: orNull(v.pipe(v.string(), v.maxLength(128))),
  autoInstallTries: orNull(v.object({ version: appVersion, count: wholeNumber(0, 1_000) })),
});
export type UpdateMemoryRecord = v.InferOutput<typeof MemorySchema>;
export type RememberedRejection = v.InferOutput<typeof Rejection>;

/** The former version knew only two of the fields. */
const fromFormer = (raw: unknown) => (isRecord(raw) && raw['v'] === 1 ? { ...raw, v: 2 } : raw);
const FileSchema = v.pipe(v.unknown(), v.transform(fromFormer), MemorySchema);

/** Once revoked, a key stays so: the list only grows, and what no longer fits is `dropped`. */
export function mergeRevokedKids(current: readonly unknown[], incoming: readonly unknown[]) {
  const isKid = (kid: unknown): kid is string => typeof kid === 'string' && RELEASE_KID_PATTERN.test(kid);
  const known = [...new Set(current.filter(isKid))].slice(0, RELEASE_LIMITS.revokedKidsStoredMax);
  const fresh = [...new Set(incoming.filter(isKid))].filter((kid) => !known.includes(kid));
  const room = RELEASE_LIMITS.revokedKidsStoredMax - known.length;
  const added = fresh.slice(0, room);
  return { list: [...known, ...added], added, dropped: fresh.slice(room) };
}

/** The same release is offered with every check; its refusal is told once a day. */
export function rejectionIsNew(known: RememberedRejection | null, next: Omit<RememberedRejection, 'at'>, now: number) {
  const isSame = known?.version === next.version && known.reason === next.reason;
  return !isSame || now - Date.parse(known.at) >= REJECTION_REPEAT_MS;
}

export type UpdateMemory = ReturnType<typeof createUpdateMemory>;

export function createUpdateMemory({ userData, log }: { userData: string; log: Logger }) {
  const path = join(userData, 'updates.json');
  const store = new JsonStore<UpdateMemoryRecord>({
    path,
    schema: FileSchema,
    defaults: () => ({ v: 2 }),
    debounceMs: 0,
    onError: (err, context) => log.warn('updates.json: operasi berkas gagal', { context, err }),
  });
  let record = store.get();

  return Object.freeze({
    get: () => record,
    /** It holds for this run also where it cannot be written. */
    save(changes: Partial<Omit<UpdateMemoryRecord, 'v'>>) {
      record = Object.freeze({ ...record, ...changes });
      try {
        store.set(record);
      } catch (err) {
        log.warn('updates.json gagal disimpan', { err });
      }
    },
    /** False: nothing counts the attempts to install. */
    isWritable: () => store.loadProblem() !== 'unreadable',
  });
}
