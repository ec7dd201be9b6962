// The forms of values that the transfer's files, packages and answers share.
import * as v from 'valibot';
import { codePointLength, LOWER_UUID_PATTERN } from '../../../shared/base/identifiers';
import { matching, wholeNumber } from '../../../shared/base/schema-rules';
import { DEVICE_KEY_FINGERPRINT_PATTERN } from '../../../shared/online/transfer-contract';
import { SHA256_HEX } from './sealing/import-proof';
import { B64URL_KEY } from './sealing/keys';

export const LOCAL_ID_PATTERN = /^tl-[0-9a-f]{16}$/;

export const Id = matching(LOWER_UUID_PATTERN);
export const Key = matching(B64URL_KEY);
export const Hash = matching(SHA256_HEX);
export const Fingerprint = matching(DEVICE_KEY_FINGERPRINT_PATTERN);
/** The name of a computer or of a person. */
export const Label = v.pipe(
  matching(/^\P{Cc}+$/u),
  v.check((name) => codePointLength(name) <= 100),
);
export const ByteCount = wholeNumber(0, Number.MAX_SAFE_INTEGER);
export const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
export const listOf = <Item extends v.GenericSchema>(item: Item, min: number, max: number) =>
  v.pipe(v.array(item), v.minLength(min), v.maxLength(max));

export const keepValid = <Schema extends v.GenericSchema>(schema: Schema, entries: unknown) =>
  (Array.isArray(entries) ? entries : []).flatMap((entry): Array<v.InferOutput<Schema>> => {
    const checked = v.safeParse(schema, entry);
    return checked.success ? [checked.output] : [];
  });

/** Null when it is no JSON, or not of that shape. */
export function parseJsonAs<Schema extends v.GenericSchema>(schema: Schema, json: Buffer | string) {
  const checked = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), json.toString());
  return checked.success ? (checked.output as v.InferOutput<Schema>) : null;
}

export const jsonBytesOf = (value: unknown) => Buffer.from(JSON.stringify(value));
