// Holds the history of sign-ins: a bounded list of events, and counters for each service.
import { createHash, randomBytes } from 'node:crypto';
import { errName } from '../../../shared/base/error-name';
import type { Logger } from '../../base/logging/log';
import { JsonStore } from '../../base/storage/json-store';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import {
  emptyCounters,
  FORENSICS_EVENTS_MAX,
  type ForensicsFile,
  ForensicsFileSchema,
  isSessionEvent,
  type NewSessionEvent,
  repairForensicsFile,
  type SessionCounters,
  type SessionEvent,
} from './session-events';

export const FORENSICS_FILE = 'session-forensics.json';

const FORENSICS_SERVICE_EVENTS_MAX = 120;
const SHOWN_EVENTS_MAX = 60;
/**
 * Two waits follow each other: changes gather in memory for this long before `commit` hands them
 * to the store, which then delays its own write by `WRITE_DELAY_MS`. `flush` goes round both.
 */
const COMMIT_DELAY_MS = 1_000;
const WRITE_DELAY_MS = 15_000;

export type ForensicsStore = Pick<JsonStore<ForensicsFile>, 'get' | 'set' | 'flush' | 'erase'>;

export function openForensicsStore({ path, log, timers }: { path: string; log: Logger; timers?: Timers }) {
  return new JsonStore<ForensicsFile>({
    path,
    schema: ForensicsFileSchema,
    defaults: () => ({}),
    debounceMs: WRITE_DELAY_MS,
    asyncWrites: true,
    repair: repairForensicsFile,
    onError: (err, context) => log.warn('forensik sesi: berkas bermasalah', { context, errName: errName(err) }),
    timers,
  });
}

export type SessionLogDeps = { store: ForensicsStore; log: Logger; timers: Timers; now: () => number };
/**
 * The counters that are plain numbers and can be added to. `removed` holds a number for each cause
 * and `since` is a time, so neither fits `count`.
 */
type Count = Exclude<keyof SessionCounters, 'removed' | 'since'>;

const newSalt = () => randomBytes(16).toString('hex');

/**
 * Memory leads and the store follows: the stored state is read once, changes go to memory, and
 * `commit` writes the whole state. Nothing else should write to the same store, as the next commit
 * would replace it.
 */
export function createSessionLog({ store, log, timers, now }: SessionLogDeps) {
  const stored = store.get();
  let salt = stored.salt;
  let events: readonly SessionEvent[] = stored.events;
  const counters = new Map<string, SessionCounters>(Object.entries(stored.counters));
  let cancelCommit: CancelTimer | null = null;

  function commit() {
    // Drops a commit that is still due, since this one covers it, and lets `commitSoon` start a
    // new timer for later changes.
    cancelCommit?.();
    cancelCommit = null;
    try {
      store.set({ version: 1, salt, events: [...events], counters: Object.fromEntries(counters) });
    } catch (err) {
      // Nothing is lost from memory here, and the next commit offers the full state again.
      log.warn('forensik sesi gagal disimpan', { errName: errName(err) });
    }
  }

  /** Cookies change in bursts. */
  function commitSoon() {
    // A running timer is kept rather than restarted, so a steady stream of changes cannot put the
    // commit off for ever.
    cancelCommit ??= timers.after(COMMIT_DELAY_MS, commit);
  }

  function change(id: string, changes: (counters: SessionCounters) => Partial<SessionCounters>) {
    const old = counters.get(id) ?? emptyCounters(now());
    // Replaced, not altered in place, so counters that `infoFor` gave out earlier do not change
    // under their reader.
    counters.set(id, { ...old, ...changes(old) });
    commitSoon();
  }

  if (salt === '') {
    salt = newSalt();
    // Saved without the usual wait: if the salt were lost, `hashName` would give other texts for
    // the same names in the next run.
    commit();
  }

  return Object.freeze({
    add(event: NewSessionEvent): void {
      const entry = Object.freeze({ at: now(), ...event });
      // One entry that the file refuses would keep all later ones out of it.
      if (!isSessionEvent(entry)) {
        log.warn('forensik sesi: peristiwa tidak valid', { kind: event.kind });
        return;
      }
      const { svc } = entry;
      // A service that already has 120 events loses its own oldest one, so from then on it no
      // longer pushes out those of others. Events without a service have no such limit of their
      // own.
      const isFull = svc !== null && events.filter((other) => other.svc === svc).length >= FORENSICS_SERVICE_EVENTS_MAX;
      const kept = isFull
        ? events.toSpliced(
            events.findIndex((other) => other.svc === svc),
            1,
          )
        : events;
      // One place is left free for the new entry, which keeps the list within its overall limit.
      events = [...kept.slice(-(FORENSICS_EVENTS_MAX - 1)), entry];
      commitSoon();
    },

    count: (id: string, what: Count, amount = 1) => change(id, (old) => ({ [what]: old[what] + amount })),
    countRemoval: (id: string, cause: keyof SessionCounters['removed']) =>
      change(id, ({ removed }) => ({ removed: { ...removed, [cause]: (removed[cause] ?? 0) + 1 } })),

    // Null looks only among events that belong to no service. Without any `kinds` nothing is
    // found.
    last: (svc: string | null, ...kinds: ReadonlyArray<SessionEvent['kind']>) =>
      events.findLast((event) => event.svc === svc && kinds.includes(event.kind)),

    /** The same name gives the same text until the history is cleared. */
    hashName: (cookieName: string) => createHash('sha256').update(`${salt}\0${cookieName}`).digest('hex').slice(0, 8),

    infoFor(id: string): { counters: SessionCounters | null; events: SessionEvent[] } {
      const own = events.filter(({ svc }) => svc === id).slice(-SHOWN_EVENTS_MAX);
      // Events of no service count only from the first own event shown. A service without events
      // gets infinity here and thus none of the shared ones.
      const since = own[0]?.at ?? Number.POSITIVE_INFINITY;
      const shared = events.filter(({ svc, at }) => svc === null && at >= since);
      // The limit applies again after merging: 60 own events and 5 shared ones make 65, and the 5
      // oldest are left out.
      const shown = [...own, ...shared].sort((a, b) => a.at - b.at).slice(-SHOWN_EVENTS_MAX);
      return { counters: counters.get(id) ?? null, events: shown };
    },

    // This is the live map, so its reader sees later changes.
    counters: (): ReadonlyMap<string, SessionCounters> => counters,

    // Events that belong to no service stay, and so does the salt.
    forget(id: string): void {
      counters.delete(id);
      events = events.filter(({ svc }) => svc !== id);
      commitSoon();
    },

    clear(): void {
      salt = newSalt();
      events = [];
      counters.clear();
      // A commit still due would store a new state right after the erasing. The new salt therefore
      // reaches the store only with the next change or `flush`.
      cancelCommit?.();
      cancelCommit = null;
      store.erase();
    },

    flush(): void {
      // The store must get the current state first, or its flush would miss changes from the last
      // second.
      commit();
      store.flush();
    },
  });
}
