// Remembers which services may use the microphone and the camera. A grant lasts until it is revoked; a refusal is
// never written and ends with the application.
import * as v from 'valibot';
import { DateTimeSchema } from '../../../shared/base/date-time';
import { isRecord } from '../../../shared/base/identifiers';
import { InstanceIdSchema } from '../../../shared/services/service';
import type { Logger } from '../../base/logging/log';
import { JsonStore, type JsonStoreOptions } from '../../base/storage/json-store';
import { kindsOf, type MediaKind, type MediaKindChoice, type MediaKinds } from './media-kinds';

const GrantSchema = v.object({
  audio: v.optional(v.literal('granted')),
  video: v.optional(v.literal('granted')),
  at: v.optional(DateTimeSchema),
});
type Grant = v.InferOutput<typeof GrantSchema>;
type Grants = Readonly<Record<string, Grant>>;

// Files of the first version knew only one answer for both devices.
const StoredGrantSchema = v.union([
  GrantSchema,
  v.pipe(
    v.literal('granted'),
    v.transform((both): Grant => ({ audio: both, video: both })),
  ),
]);

/** A service without any grant has no entry. */
const toFile = (media: Grants) => ({
  v: 2 as const,
  media: Object.fromEntries(Object.entries(media).filter(([, { audio, video }]) => audio || video)) as Grants,
});
type PermissionsFile = ReturnType<typeof toFile>;

const PermissionsFileSchema = v.pipe(
  v.object({ v: v.optional(v.literal(2)), media: v.record(InstanceIdSchema, StoredGrantSchema) }),
  v.transform(({ media }) => toFile(media)),
);

/** Keeps the valid entries of a damaged file. */
function salvagePermissions(raw: unknown): PermissionsFile | null {
  if (!isRecord(raw) || !isRecord(raw['media'])) return null;
  const kept: Record<string, Grant> = {};
  for (const [id, value] of Object.entries(raw['media'])) {
    const grant = v.safeParse(StoredGrantSchema, value);
    if (grant.success && v.is(InstanceIdSchema, id)) kept[id] = grant.output;
  }
  return toFile(kept);
}

export type PermissionStoreDeps = {
  /** `permissions.json` */
  path: string;
  log: Logger;
  now?: () => number;
} & Pick<JsonStoreOptions<PermissionsFile>, 'onPersistentFailure' | 'timers'>;

export type PermissionEntry = MediaKinds & {
  readonly id: string;
  /** Null for grants of older versions. */
  readonly at: string | null;
};
export type PermissionStore = ReturnType<typeof createPermissionStore>;

export function createPermissionStore({ path, log, now = Date.now, ...storeOptions }: PermissionStoreDeps) {
  const store = new JsonStore<PermissionsFile>({
    ...storeOptions,
    path,
    schema: PermissionsFileSchema,
    defaults: () => toFile({}),
    repair: salvagePermissions,
    onError: (err, context) => log.warn(context, { err }),
  });
  const refused = new Map<string, Set<MediaKind>>();

  const grantOf = (id: string): Grant => store.get().media[id] ?? {};
  const save = (id: string, grant: Grant) => store.set(toFile({ ...store.get().media, [id]: grant }));

  return Object.freeze({
    granted(id: string): MediaKinds {
      const { audio, video } = grantOf(id);
      return { audio: audio === 'granted', video: video === 'granted' };
    },

    denied(id: string): MediaKinds {
      const kinds = refused.get(id);
      return { audio: kinds?.has('audio') ?? false, video: kinds?.has('video') ?? false };
    },

    grant(id: string, kinds: readonly MediaKind[]): void {
      if (kinds.length === 0) return;
      for (const kind of kinds) refused.get(id)?.delete(kind);
      const added = Object.fromEntries(kinds.map((kind) => [kind, 'granted']));
      save(id, { ...grantOf(id), ...added, at: new Date(now()).toISOString() });
    },

    deny(id: string, kinds: readonly MediaKind[]): void {
      if (kinds.length > 0) refused.set(id, new Set([...(refused.get(id) ?? []), ...kinds]));
    },

    /** What was refused is a question again. */
    askAgain(id: string): void {
      refused.delete(id);
    },

    /** Answers how many devices the service lost. */
    revoke(id: string, choice: MediaKindChoice): number {
      const grant = { ...grantOf(id) };
      const revoked = kindsOf(choice).filter((kind) => grant[kind] === 'granted');
      if (revoked.length === 0) return 0;
      for (const kind of revoked) delete grant[kind];
      save(id, grant);
      return revoked.length;
    },

    entries: (): PermissionEntry[] =>
      Object.entries(store.get().media).map(([id, { audio, video, at }]) => {
        return { id, audio: audio === 'granted', video: video === 'granted', at: at ?? null };
      }),

    /** The service was removed. */
    forget(id: string): void {
      refused.delete(id);
      if (Object.hasOwn(store.get().media, id)) save(id, {});
    },

    flush: () => store.flush(),
  });
}
