// How the rules for a partial record follow from the rules for the whole.
import * as v from 'valibot';

/** Every field may be missing, at any depth; a list is one value. */
export type DeepPartial<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { [K in keyof T]?: DeepPartial<T[K]> | undefined }
    : T;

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
