// The history of sign-ins as it is stored and shown. It holds no cookie values or names, no addresses and no content.
import * as v from 'valibot';
import { INSTANCE_ID_PATTERN, isRecord } from '../../../shared/base/identifiers';
import { matching, wholeNumber } from '../../../shared/base/schema-rules';
import { AUTH_COOKIE_CLASSES, LOGOUT_CAUSES, SESSION_EVENT_KINDS } from '../../../shared/services/session-info';

export const FORENSICS_EVENTS_MAX = 400;

/**
 * Stays within the safe integers, so adding one to a tally or writing it as JSON loses nothing.
 */
const count = wholeNumber(0, Number.MAX_SAFE_INTEGER);

/**
 * A strict object refuses unknown keys, so an event with an extra field, such as a cookie's name,
 * fails as a whole instead of being trimmed.
 */
const SessionEventSchema = v.strictObject({
  at: v.pipe(v.number(), v.finite()),
  kind: v.picklist(SESSION_EVENT_KINDS),
  /** Null for what concerns the whole application. */
  svc: v.nullable(matching(INSTANCE_ID_PATTERN)),
  cause: v.optional(v.picklist(LOGOUT_CAUSES)),
  cls: v.optional(v.picklist(AUTH_COOKIE_CLASSES)),
  /** Tells cookies apart without their names. */
  h: v.optional(matching(/^[0-9a-f]{8}$/)),
  sessionCookie: v.optional(v.boolean()),
  n: v.optional(count),
  reason: v.optional(matching(/^[a-z_]{1,32}$/)),
  url: v.optional(v.picklist(['last', 'home'])),
  clean: v.optional(v.boolean()),
});
export type SessionEvent = Readonly<v.InferOutput<typeof SessionEventSchema>>;
export type NewSessionEvent = Omit<SessionEvent, 'at'>;
export const isSessionEvent = (event: unknown): event is SessionEvent => v.is(SessionEventSchema, event);

/**
 * A counter that is absent reads as 0, but one that is present must still be a valid count.
 */
const counter = v.optional(count, 0);
/**
 * Unlike an event, this object accepts unknown keys and drops them when parsed. `removed` is
 * partial, so a cause that never occurred has no key.
 */
const SessionCountersSchema = v.object({
  removed: v.optional(v.partial(v.object(v.entriesFromList(LOGOUT_CAUSES, count))), {}),
  rotated: counter,
  persisted: counter,
  suspected: counter,
  sleepHeld: counter,
  since: v.optional(v.number(), 0),
});
export type SessionCounters = Readonly<v.InferOutput<typeof SessionCountersSchema>>;

export const emptyCounters = (since: number): SessionCounters => ({
  removed: {},
  rotated: 0,
  persisted: 0,
  suspected: 0,
  sleepHeld: 0,
  since,
});

/** Over several services; when each began to count no longer matters. */
export function sumCounters(all: readonly SessionCounters[]): Omit<SessionCounters, 'since'> {
  const sum = (read: (counters: SessionCounters) => number) => all.reduce((total, one) => total + read(one), 0);
  // Starts from the fixed list of causes, then drops those with a total of 0. `{ expired: 1 }` and
  // `{ expired: 2, explicit: 1 }` give `{ expired: 3, explicit: 1 }`.
  const removed = LOGOUT_CAUSES.map((cause) => [cause, sum((one) => one.removed[cause] ?? 0)] as const);
  return {
    removed: Object.fromEntries(removed.filter(([, total]) => total > 0)),
    rotated: sum((one) => one.rotated),
    persisted: sum((one) => one.persisted),
    suspected: sum((one) => one.suspected),
    sleepHeld: sum((one) => one.sleepHeld),
  };
}

const SALT_PATTERN = /^[0-9a-f]{0,64}$/;
/**
 * A single invalid event, or one event more than the maximum, makes the whole file fail here.
 * `repairForensicsFile` exists to sort out the parts that still hold.
 */
export const ForensicsFileSchema = v.object({
  version: v.optional(v.literal(1), 1),
  salt: v.optional(matching(SALT_PATTERN), ''),
  events: v.optional(v.pipe(v.array(SessionEventSchema), v.maxLength(FORENSICS_EVENTS_MAX)), []),
  counters: v.optional(v.record(matching(INSTANCE_ID_PATTERN), SessionCountersSchema), {}),
});
export type ForensicsFile = v.InferOutput<typeof ForensicsFileSchema>;

/** Keeps the valid events and counters of a damaged file. */
export function repairForensicsFile(raw: unknown): unknown {
  // Null tells that there is nothing to save.
  if (!isRecord(raw)) return null;
  // The newest 400 events are cut out before the invalid ones are dropped, so older events do not
  // move up to fill the gaps. The counters are checked but not completed: `{ rotated: 3 }` passes
  // through as it is, and the other numbers become 0 when the result is parsed by
  // `ForensicsFileSchema`.
  const { salt, events, counters } = raw;
  return {
    salt: typeof salt === 'string' && SALT_PATTERN.test(salt) ? salt : '',
    events: Array.isArray(events) ? events.slice(-FORENSICS_EVENTS_MAX).filter(isSessionEvent) : [],
    counters: Object.fromEntries(
      Object.entries(isRecord(counters) ? counters : {}).filter(
        ([id, value]) => INSTANCE_ID_PATTERN.test(id) && v.is(SessionCountersSchema, value),
      ),
    ),
  };
}
