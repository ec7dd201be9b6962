// Pieces of the server's own rules. It shares no schema with the desktop, so that a fault in one shows in the other.
import * as v from 'valibot';

export const matching = (pattern: RegExp) => v.pipe(v.string(), v.regex(pattern));
export const whole = (min: number, max: number) => v.pipe(v.number(), v.integer(), v.minValue(min), v.maxValue(max));
export const listOf = <Item extends v.GenericSchema>(item: Item, max: number) =>
  v.pipe(v.array(item), v.maxLength(max));

/** Lengths in whole characters. */
export const text = (min: number, max: number) => matching(new RegExp(`^.{${min},${max}}$`, 'su'));
/** One line, without control characters and the marks that turn text around. */
export const label = (max: number) =>
  matching(new RegExp(String.raw`^[^\p{Cc}\u2028-\u202E\u2066-\u2069\u{E0000}-\u{E007F}]{1,${max}}$`, 'u'));

export const Uuid = matching(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/);
export const Time = v.pipe(
  matching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d{1,9})?(Z|[+-]\d\d:\d\d)$/),
  v.check((time) => !Number.isNaN(Date.parse(time))),
);
export const AppVersion = matching(/^\d{1,4}\.\d{1,4}\.\d{1,6}(-[0-9A-Za-z.-]{1,16})?$/);
/** A service's type or id. */
export const ServiceName = matching(/^[A-Za-z0-9][A-Za-z0-9._:+-]{0,127}$/);
export const Locale = v.picklist(['id', 'en']);
export const UnreadCount = whole(0, 1_000_000);
