// Times in records that cross the network: RFC 3339 with "Z" or an offset.
import * as v from 'valibot';

/** Only the form: the numbers themselves may still be no date. */
export const RFC3339 = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{1,9})?(?:Z|[+-]\d{2}:\d{2})$/;

export function isDateTime(text: string): boolean {
  // The parser refuses a 25th hour, but turns the 31st of February into the 3rd of March.
  if (!RFC3339.test(text) || Number.isNaN(Date.parse(text))) return false;
  const date = text.slice(0, 10);
  return new Date(`${date}T00:00:00Z`).toISOString().startsWith(date);
}

export const DateTimeSchema = v.pipe(v.string(), v.check(isDateTime, 'waktu tidak sah'));
export const UtcDateTimeSchema = v.pipe(
  v.string(),
  v.check((text) => text.endsWith('Z') && isDateTime(text), 'waktu UTC tidak sah'),
);
