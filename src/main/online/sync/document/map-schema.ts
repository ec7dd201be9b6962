// An object that is used as a map. The library's own `record` skips names such as "constructor" unchecked.
import * as v from 'valibot';
import { isRecord } from '../../../../shared/base/identifiers';

export const PlainObjectSchema = v.custom<Record<string, unknown>>(isRecord);

export const mapSchema = <Value extends v.GenericSchema>(
  key: v.GenericSchema<string>,
  value: Value,
  maxSize = Number.POSITIVE_INFINITY,
) =>
  v.pipe(
    PlainObjectSchema,
    v.transform((map): unknown => Object.entries(map)),
    v.pipe(v.array(v.tuple([key, value])), v.maxLength(maxSize, 'terlalu banyak entitas')),
    v.transform((entries) => Object.fromEntries(entries) as Record<string, v.InferOutput<Value>>),
  );
