// Rules that the requests of several features share. A tuple is the whole argument list of a request: it takes every
// required argument and no further ones.
import * as v from 'valibot';
import { LOWER_UUID_PATTERN } from '../../base/identifiers';
import { matching } from '../../base/schema-rules';
import { InstanceIdSchema } from '../../services/service';
import type { RequestFeature, RequestOf } from '../ui-messages';

export type ArgumentsSchema = v.GenericSchema<unknown, readonly unknown[]>;
/** One tuple for each request of the feature: none missing, none too many. */
export type RequestArguments<Feature extends RequestFeature> = Record<RequestOf<Feature>, ArgumentsSchema>;

export const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
/** The bounds count after trimming. */
export const trimmedText = (min: number, max: number) =>
  v.pipe(v.string(), v.trim(), v.minLength(min), v.maxLength(max));

export const noArguments = v.strictTuple([]);
export const oneBoolean = v.strictTuple([v.boolean()]);
export const idArg = v.strictTuple([InstanceIdSchema]);

export const UuidSchema = matching(LOWER_UUID_PATTERN);
/** The PIN or password of the app lock. */
export const LockSecretSchema = text(1, 256);

/** Optional choices of which at least one must be made. */
export const someOf = <const Options extends v.GenericSchema<unknown, object>>(
  options: Options,
  problem = 'opsi kosong',
) =>
  v.pipe(
    options,
    v.check((chosen) => Object.values(chosen).some((choice) => choice !== undefined), problem),
  );
