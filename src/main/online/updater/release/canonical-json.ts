// The one text in which a release's manifest is signed. `JSON.stringify` would put names that look like numbers first.
import { attempt } from '../../../../shared/base/attempt';
import { isRecord } from '../../../../shared/base/identifiers';

function write(value: unknown): string {
  if (value === null || typeof value === 'boolean' || Number.isSafeInteger(value)) return JSON.stringify(value);
  if (typeof value === 'string' && !/\p{Surrogate}/u.test(value)) return JSON.stringify(value);
  if (Array.isArray(value)) return `[${value.map(write).join()}]`;
  if (!isRecord(value)) throw new TypeError('tanpa bentuk kanonik');
  const names = Object.keys(value).sort();
  return `{${names.map((name) => `${write(name)}:${write(value[name])}`).join()}}`;
}

/** Null for a value that has no such text. */
export const strictCanonicalJson = (value: unknown): string | null =>
  attempt(
    () => write(value),
    () => null,
  );
