// Records why services sign out. It watches the cookies that look like a sign-in and tells a removal from the
// everyday exchange of one cookie for the next.
import type { Cookie, CookieCause } from '../../../host/api';
import { type AuthCookieClass, LOGOUT_CAUSES, type LogoutCause } from '../../../shared/services/session-info';
import type { Logger } from '../../base/logging/log';
import { type CancelTimer, systemTimers, type Timers } from '../../base/timing/timers';
import { authCookieClass, cookieKey } from './auth-cookies';
import { type NewSessionEvent, type SessionCounters, sumCounters } from './session-events';
import { createSessionLog, type ForensicsStore } from './session-log';

/** A cookie that comes back so soon was only replaced. */
const ROTATION_WINDOW_MS = 2_000;
/**
 * Removals this close together are counted as one suspicion, in its `n`.
 */
const SUSPECT_WINDOW_MS = 10_000;
const SUSPECT_COOLDOWN_MS = 60_000;
const SELF_WRITE_TTL_MS = 5_000;
/**
 * Above this size, expired notes are swept out before the next one is stored.
 */
const SELF_WRITES_MAX = 4_096;
const REMOVED_EVENTS_PER_MINUTE = 20;
const SLEEP_HELD_EVENT_EVERY_MS = 60 * 60_000;
const STORAGE_CLEAR_QUIET_MS = 15_000;

export type SessionForensicsDeps = {
  store: ForensicsStore;
  log: Logger;
  /** A site removed its own sign-in. */
  onSiteLogout?: (serviceId: string) => void;
  timers?: Timers;
  /** The time of day. */
  now?: () => number;
};
export type SessionForensics = ReturnType<typeof createSessionForensics>;
export type SessionSummary = Omit<SessionCounters, 'since'> & { services: number };

/**
 * What a confirmation needs, gathered at the time of the change because the timer fires later. It
 * carries the hash of the cookie's name, not the name.
 */
type Removal = { serviceId: string; cls: AuthCookieClass; cause: LogoutCause; h: string; sessionCookie: boolean };

const isLogoutCause = (cause: CookieCause): cause is LogoutCause => LOGOUT_CAUSES.some((one) => one === cause);

export function createSessionForensics(deps: SessionForensicsDeps) {
  const { store, log, onSiteLogout, timers = systemTimers, now = Date.now } = deps;
  const history = createSessionLog({ store, log, timers, now });
  // Set once by `dispose`; from then on new events and cookie changes are ignored.
  let isOver = false;

  // By service and cookie.
  const removals = new Map<string, { removal: Removal; cancel: CancelTimer }>();
  // The value is the monotonic time at which the note expires.
  const selfWrites = new Map<string, number>();
  // By service.
  const suspectTimes = new Map<string, readonly number[]>();
  // The minute is counted on the wall clock, unlike the monotonic times in the maps beside it.
  const removalEvents = new Map<string, { minute: number; count: number }>();
  const quietUntil = new Map<string, number>();

  const keyOf = (serviceId: string, key: string) => `${serviceId}|${key}`;
  // For times from the history, which are wall-clock times. No time at all gives an infinite age
  // and so false. A time in the future, as after the clock was set back, gives a negative age and
  // is not recent either, so it cannot block new events until the clock catches up.
  const isRecent = (at: number | undefined, windowMs: number) => {
    const ageMs = now() - (at ?? Number.NEGATIVE_INFINITY);
    return ageMs >= 0 && ageMs < windowMs;
  };

  function isQuiet(serviceId: string): boolean {
    const until = quietUntil.get(serviceId);
    // One line for two cases: without an entry the answer is false, and while the time still runs
    // it is true. An entry that has run out goes on to be deleted.
    if (until === undefined || timers.monotonicMs() <= until) return until !== undefined;
    quietUntil.delete(serviceId);
    return false;
  }

  function isSelfWrite(key: string): boolean {
    const until = selfWrites.get(key);
    return until !== undefined && timers.monotonicMs() <= until;
  }

  /** A site that drops cookies without end must not push everything else out of the history. */
  function mayAddRemoval(serviceId: string): boolean {
    // Counts by calendar minute, not by a sliding window: the count starts again at 1 when the
    // minute changes. The 20th removal in a minute still becomes an event and the 21st does not.
    const minute = Math.floor(now() / 60_000);
    const last = removalEvents.get(serviceId);
    const count = last?.minute === minute ? last.count + 1 : 1;
    removalEvents.set(serviceId, { minute, count });
    return count <= REMOVED_EVENTS_PER_MINUTE;
  }

  function confirmRemoval({ serviceId, cls, cause, h, sessionCookie }: Removal) {
    // Counted before the limit is asked, so the totals stay right when events are left out.
    history.countRemoval(serviceId, cause);
    if (mayAddRemoval(serviceId)) {
      history.add({ kind: 'cookie_removed', svc: serviceId, cause, cls, h, sessionCookie });
    }
    if (cls === 'csrf') return; // sites drop these at any time

    const earlier = suspectTimes.get(serviceId) ?? [];
    // Keeps the times of the last 10 seconds and adds this one. With removals at 0, 4 and 12
    // seconds, the third drops the first and gives `n` = 2. The list is kept up during the
    // cooldown too.
    const suspects = [...earlier.filter((at) => timers.monotonicMs() - at <= SUSPECT_WINDOW_MS), timers.monotonicMs()];
    suspectTimes.set(serviceId, suspects);
    // The cooldown is read from the history rather than from a variable, so clearing the history
    // also ends it.
    if (!isRecent(history.last(serviceId, 'logout_suspected')?.at, SUSPECT_COOLDOWN_MS)) {
      history.count(serviceId, 'suspected');
      history.add({ kind: 'logout_suspected', svc: serviceId, n: suspects.length, cause });
      log.warn('sesi: kemungkinan logout (cookie login dihapus)', { id: serviceId, cause, cls });
    }
    // Stands outside the cooldown on purpose of order: the callback runs for every confirmed
    // removal with one of these causes, even when no new suspicion is recorded. A plain `expired`
    // does not call it.
    if (cause === 'explicit' || cause === 'expired-overwrite') onSiteLogout?.(serviceId);
  }

  // Without an argument it drops all that wait. Deleting the current entry while walking a Map is
  // allowed and skips none of the others.
  function cancelRemovals(isDropped: (removal: Removal) => boolean = () => true) {
    for (const [key, { removal, cancel }] of removals) {
      if (!isDropped(removal)) continue;
      cancel();
      removals.delete(key);
    }
  }

  return Object.freeze({
    record(event: NewSessionEvent): void {
      if (isOver) return;
      // Each held sleep is counted, but only one an hour becomes an event for a service. The count
      // has to come before the early return.
      if (event.kind === 'sleep_held' && event.svc !== null) {
        history.count(event.svc, 'sleepHeld');
        if (isRecent(history.last(event.svc, 'sleep_held')?.at, SLEEP_HELD_EVENT_EVERY_MS)) return;
      }
      history.add(event);
    },

    /** Cookies that were made to last. */
    persisted(serviceId: string, count: number, withEvent: boolean): void {
      if (isOver || count <= 0) return;
      history.count(serviceId, 'persisted', count);
      if (withEvent) history.add({ kind: 'cookies_persisted', svc: serviceId, n: count });
    },

    /** `toldWithinMs`: how late the news of a cookie that is back may come. */
    cookieChanged(
      serviceId: string,
      cookie: Cookie,
      cause: CookieCause,
      isRemoved: boolean,
      toldWithinMs: number,
    ): void {
      if (isOver || isQuiet(serviceId)) return;
      const cls = authCookieClass(cookie.name);
      if (cls === null) return;
      const key = keyOf(serviceId, cookieKey(cookie));
      // A change counts as an insertion if either the flag or the cause says so.
      const isInsertion = !isRemoved || cause.startsWith('inserted');
      // A note shields insertions and overwrites only. A site that deletes the cookie right after
      // the application wrote it is still noticed.
      if ((isInsertion || cause === 'overwrite') && isSelfWrite(key)) return;

      const pending = removals.get(key);
      if (isInsertion) {
        // With no removal waiting this is simply a new cookie, not a rotation.
        if (!pending) return;
        pending.cancel();
        removals.delete(key);
        history.count(serviceId, 'rotated');
      } else if (cause === 'overwrite') {
        history.count(serviceId, 'rotated');
      } else if (isLogoutCause(cause)) {
        // A second removal of the same cookie starts the wait afresh, so the pair is confirmed
        // once, with the later cause.
        pending?.cancel();
        const removal = { serviceId, cls, cause, h: history.hashName(cookie.name), sessionCookie: cookie.session };
        // News that may come 2,000 ms late makes the wait 4,000 ms. Too short a wait would turn a
        // renewed sign-in into a removal.
        const cancel = timers.after(ROTATION_WINDOW_MS + toldWithinMs, () => {
          removals.delete(key);
          confirmRemoval(removal);
        });
        removals.set(key, { removal, cancel });
      }
    },

    /** The application itself is about to write this cookie. One write causes several changes. */
    noteSelfWrite(serviceId: string, key: string): void {
      if (selfWrites.size > SELF_WRITES_MAX) {
        // These keys already include the service, so they go to `isSelfWrite` as they are.
        for (const one of selfWrites.keys()) if (!isSelfWrite(one)) selfWrites.delete(one);
      }
      selfWrites.set(keyOf(serviceId, key), timers.monotonicMs() + SELF_WRITE_TTL_MS);
    },

    /** What the clearing removes says nothing about the site. */
    storageClearing(serviceId: string, reason: string, quietMs = STORAGE_CLEAR_QUIET_MS): void {
      if (isOver) return;
      // Has to be set before the cookies go, because the changes they cause are dropped only while
      // this time runs.
      quietUntil.set(serviceId, timers.monotonicMs() + quietMs);
      history.add({ kind: 'storage_cleared', svc: serviceId, reason });
    },

    infoFor: history.infoFor,

    /** Ask before this run records its own start. */
    previousRunClean: () => history.last(null, 'app_start', 'app_exit')?.kind !== 'app_start',

    /** Numbers only. Services without a type are left out. */
    summaryByType(typeOf: (serviceId: string) => string | null): Record<string, SessionSummary> {
      const byType = new Map<string, SessionCounters[]>();
      for (const [id, counters] of history.counters()) {
        const type = typeOf(id);
        // Two services of one type end up in one list, whose length becomes `services` and whose
        // counters are added up.
        if (type !== null) byType.set(type, [...(byType.get(type) ?? []), counters]);
      }
      return Object.fromEntries(
        [...byType].map(([type, counters]) => [type, { services: counters.length, ...sumCounters(counters) }]),
      );
    },

    /** The service was removed. */
    forget(serviceId: string): void {
      if (isOver) return;
      // Waiting removals go first; a timer that fired later would write the service back into the
      // history.
      cancelRemovals((removal) => removal.serviceId === serviceId);
      for (const map of [suspectTimes, removalEvents, quietUntil]) map.delete(serviceId);
      history.forget(serviceId);
    },

    clear(): void {
      // Cancelled before the history is emptied, so that no removal from before the clearing is
      // confirmed into the new one.
      cancelRemovals();
      for (const map of [selfWrites, suspectTimes, removalEvents, quietUntil]) map.clear();
      history.clear();
    },

    flush: history.flush,

    dispose(): void {
      if (isOver) return;
      isOver = true;
      // Removals still waiting are dropped, not confirmed, since nobody can tell any more whether
      // the cookie would have come back. The flush then writes what has been recorded.
      cancelRemovals();
      history.flush();
    },
  });
}
