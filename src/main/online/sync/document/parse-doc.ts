// The door for documents from the hub and from backup files.
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { boundedDoc } from './bounds';
import { mapSchema, PlainObjectSchema } from './map-schema';
import { DOC_SCHEMA, MAX_ENTITIES_PER_KIND, perKind, type SyncDoc } from './sync-doc';

export type ParsedDoc = { ok: true; doc: SyncDoc } | { ok: false; reason: 'newer' | 'invalid' };

/**
 * The upper end is the latest time that a `Date` can hold.
 */
const Time = wholeNumber(0, 8_640_000_000_000_000);
/**
 * At most 128 characters, the first a letter or digit. That shuts out "__proto__", though
 * "constructor" passes.
 */
export const SyncKeySchema = matching(/^[A-Za-z0-9][A-Za-z0-9._:~-]{0,127}$/);

/** The library takes an array for an object. */
const object = <Entries extends v.ObjectEntries>(entries: Entries) =>
  v.pipe(PlainObjectSchema, v.object(entries) as v.GenericSchema<Record<string, unknown>>);

/**
 * `data` may be null, as in a tombstone, but may not be missing.
 */
const EntitySchema = object({ data: v.nullable(PlainObjectSchema), updatedAt: Time, deletedAt: v.optional(Time) });
const OrderSchema = object({
  ids: v.pipe(v.array(SyncKeySchema), v.maxLength(MAX_ENTITIES_PER_KIND)),
  updatedAt: Time,
});
const LeafPathSchema = v.pipe(v.string(), v.minLength(1), v.maxLength(200));

export const DocSchema = object({
  schema: v.literal(DOC_SCHEMA),
  maxTime: v.optional(Time),
  entities: object(perKind(() => v.optional(mapSchema(SyncKeySchema, EntitySchema, MAX_ENTITIES_PER_KIND)))),
  settings: v.nullish(
    object({ data: PlainObjectSchema, updatedAt: Time, fields: v.optional(mapSchema(LeafPathSchema, Time)) }),
  ),
  order: v.optional(object({ services: v.optional(OrderSchema), workspaces: v.optional(OrderSchema) })),
});

export function parseSyncDocValue(raw: unknown): ParsedDoc {
  // Comes before all other checks, since a later schema may have a shape that this one would call
  // invalid. `{ schema: 2 }` is "newer" even without entities.
  if (isRecord(raw) && typeof raw.schema === 'number' && raw.schema > DOC_SCHEMA) return { ok: false, reason: 'newer' };
  // The order matters: the schema lists and checks every member, so it should only see a document
  // whose size and depth are limited.
  if (!boundedDoc(raw) || !v.is(DocSchema, raw)) return { ok: false, reason: 'invalid' };

  // The input goes on, since the schema's output lacks all that it does not know.
  const { entities, settings } = raw as SyncDoc;
  // Known kinds that are missing become empty maps, so code after this can index each kind without
  // a check. Missing settings become null. The objects are new where something is filled in, and
  // `raw` itself is not changed.
  const doc: SyncDoc = {
    ...(raw as SyncDoc),
    entities: { ...entities, ...perKind((kind) => entities[kind] ?? {}) },
    settings: settings ? { ...settings, fields: settings.fields ?? {} } : null,
  };
  return { ok: true, doc };
}

/**
 * Broken JSON turns into null, which the schema refuses, so the caller gets "invalid" and no
 * exception.
 */
export const parseSyncDoc = (json: string): ParsedDoc =>
  parseSyncDocValue(
    attempt(
      () => JSON.parse(json),
      () => null,
    ),
  );
