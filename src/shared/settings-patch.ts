// How a partial record changes a whole one, and how the rules for a partial record follow from the
// rules for the whole.
import * as v from 'valibot';
import { isRecord } from './identifiers';

/** Every field may be missing, at any depth; a list is one value. */
export type DeepPartial<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { [K in keyof T]?: DeepPartial<T[K]> | undefined }
    : T;

/** Records merge field by field; any other value of the patch replaces, and an absent one keeps. */
export function deepMerge(base: unknown, patch: unknown): unknown {
  if (!isRecord(base) || !isRecord(patch)) return patch === undefined ? base : patch;
  // A map, since a field may be named like something every object has ("__proto__").
  const merged = new Map(Object.entries(base));
  for (const [field, value] of Object.entries(patch)) {
    if (value !== undefined) merged.set(field, deepMerge(merged.get(field), value));
  }
  return Object.fromEntries(merged);
}

type AnySchema = v.GenericSchema<unknown, unknown>;
type Wrapper = AnySchema & { wrapped: AnySchema };
type RecordSchema = AnySchema & { entries: Record<string, AnySchema> };

const isWrapper = (schema: AnySchema): schema is Wrapper => schema.type === 'optional';
const isRecordSchema = (schema: AnySchema): schema is RecordSchema => schema.type === 'object';

function unwrapDefaults(schema: AnySchema): AnySchema {
  return isWrapper(schema) ? unwrapDefaults(schema.wrapped) : schema;
}

/** The same fields with the same bounds, all optional, nothing filled in and nothing else allowed. */
export function patchSchemaOf<T>(schema: v.GenericSchema<unknown, T>): v.GenericSchema<unknown, DeepPartial<T>> {
  const bare = unwrapDefaults(schema);
  if (!isRecordSchema(bare)) return bare as v.GenericSchema<unknown, DeepPartial<T>>;
  const entries = Object.entries(bare.entries).map(([field, rule]) => [field, v.optional(patchSchemaOf(rule))]);
  return v.strictObject(Object.fromEntries(entries)) as unknown as v.GenericSchema<unknown, DeepPartial<T>>;
}
