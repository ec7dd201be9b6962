// Keeps the sign-in of one service: gives its session cookies an end of their own, so that they outlive the browser,
// and takes that back when keeping is switched off.
//
// Sites change their cookies at any time. So each cookie is read again right before it is written, and written only
// if it is still what the decision was made for.
import type { Cookie, Session } from '../../../host/api';
import { errName } from '../../../shared/base/error-name';
import type { InsecureStoreReason } from '../../../shared/services/session-info';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import { authCookieClass, cookieKey } from './auth-cookies';
import { persistDetails, type Rewrite, renewDetails, revertDetails } from './kept-cookies';
import type { SessionForensics } from './session-forensics';

const PERSIST_DEBOUNCE_MS = 3_000;
const PERSIST_STABLE_MS = 2_000;
/** A cookie that never stops changing is kept as it is by then. */
const PERSIST_UNSTABLE_MAX_MS = 30_000;
const PERSIST_MAX_PER_ROUND = 400;
const SET_CONCURRENCY = 16;
const ROUND_TIMEOUT_MS = 30_000;
const PERSIST_EVENT_EVERY_MS = 60 * 60_000;
const DROPPED_EVENT_EVERY_MS = 60_000;
const RENEW_SCAN_EVERY_MS = 6 * 60 * 60_000;
const LAST_INSERT_MAX = 2_048;

/** "on": cookies are kept; otherwise why they are not. */
export type KeepState = 'on' | 'off' | InsecureStoreReason;
export type KeepTotals = { persisted: number; reverted: number };

export type KeptSessionDeps = {
  serviceId: string;
  session: Pick<Session, 'cookies'>;
  state: () => KeepState;
  serviceOrigin: () => string | null;
  forensics: Pick<SessionForensics, 'cookieChanged' | 'noteSelfWrite' | 'persisted' | 'record'>;
  log: Logger;
  timers: Timers;
  now: () => number;
};
export type KeptSession = ReturnType<typeof createKeptSession>;

export function createKeptSession(deps: KeptSessionDeps) {
  const { serviceId, session, state, serviceOrigin, forensics, log, timers, now } = deps;
  const { cookies } = session;

  let isOver = false;
  let isSuspended = false;
  let running: Promise<KeepTotals> | null = null;
  let runsAgain = false;
  let isFinal = false;
  let cancelDebounce: CancelTimer | null = null;
  let burstStartedAt: number | null = null;
  /** The state for which all kept cookies have been turned back. */
  let revertedFor: KeepState | null = null;
  let lastPersistEventAt = Number.NEGATIVE_INFINITY;
  let lastDroppedEventAt = Number.NEGATIVE_INFINITY;
  let lastRenewScanAt = Number.NEGATIVE_INFINITY;
  // By cookie: when it last came as a session cookie, and since when it keeps changing.
  const lastInsertAt = new Map<string, number>();
  const changingSince = new Map<string, number>();

  const facts = () => ({ nowMs: now(), serviceOrigin: serviceOrigin() });

  function isChanging(key: string): boolean {
    const at = timers.monotonicMs();
    return (
      at - (lastInsertAt.get(key) ?? Number.NEGATIVE_INFINITY) < PERSIST_STABLE_MS &&
      at - (changingSince.get(key) ?? at) < PERSIST_UNSTABLE_MAX_MS
    );
  }

  function noteInsertion(key: string) {
    for (const times of [lastInsertAt, changingSince]) if (times.size >= LAST_INSERT_MAX) times.clear();
    lastInsertAt.set(key, timers.monotonicMs());
    if (!changingSince.has(key)) changingSince.set(key, timers.monotonicMs());
  }

  async function rewriteOne(listed: Cookie, rewrite: Rewrite): Promise<boolean> {
    const url = rewrite(listed, facts())?.url;
    if (url === undefined) return false;
    const key = cookieKey(listed);
    const { name, partition } = listed;
    const found = await cookies.list(partition ? { name } : { url, name });
    const current = found.find((cookie) => cookieKey(cookie) === key && cookie.value === listed.value);
    const details = current ? rewrite(current, facts()) : null;
    if (details === null || isOver || isSuspended) return false;
    forensics.noteSelfWrite(serviceId, key);
    await cookies.set(details);
    return true;
  }

  /** Answers how many were written. */
  async function rewriteAll(listed: readonly Cookie[], rewrite: Rewrite): Promise<number> {
    let written = 0;
    for (let start = 0; start < listed.length && !isOver; start += SET_CONCURRENCY) {
      const part = listed.slice(start, start + SET_CONCURRENCY);
      const results = await Promise.allSettled(part.map((cookie) => rewriteOne(cookie, rewrite)));
      written += results.filter((result) => result.status === 'fulfilled' && result.value).length;
    }
    return written;
  }

  async function listFor(rewrite: Rewrite, isSession: boolean, isReady: (cookie: Cookie) => boolean = () => true) {
    const listed = await cookies.list({ isSession });
    return listed
      .filter((cookie) => rewrite(cookie, facts()) !== null && isReady(cookie))
      .slice(0, PERSIST_MAX_PER_ROUND);
  }

  async function renew() {
    const sinceScanMs = now() - lastRenewScanAt;
    if (sinceScanMs >= 0 && sinceScanMs < RENEW_SCAN_EVERY_MS) return;
    lastRenewScanAt = now();
    const renewed = await rewriteAll(await listFor(renewDetails, false), renewDetails);
    if (renewed > 0) log.debug('cookie Tetap Masuk diperpanjang', { id: serviceId, renewed });
  }

  async function keep(isLast: boolean): Promise<KeepTotals> {
    revertedFor = null;
    let hasChanging = false;
    const steady = await listFor(persistDetails, true, (cookie) => {
      const key = cookieKey(cookie);
      if (!isLast && isChanging(key)) {
        hasChanging = true;
        return false;
      }
      changingSince.delete(key);
      return true;
    });
    const persisted = await rewriteAll(steady, persistDetails);
    await renew();
    if (persisted > 0) {
      const withEvent = timers.monotonicMs() - lastPersistEventAt >= PERSIST_EVENT_EVERY_MS;
      if (withEvent) lastPersistEventAt = timers.monotonicMs();
      forensics.persisted(serviceId, persisted, withEvent);
    }
    if (hasChanging) schedule();
    return { persisted, reverted: 0 };
  }

  async function giveBack(reason: KeepState): Promise<KeepTotals> {
    if (revertedFor === reason) return { persisted: 0, reverted: 0 };
    const kept = await listFor(revertDetails, false);
    const reverted = await rewriteAll(kept, revertDetails);
    if (reverted === kept.length && kept.length < PERSIST_MAX_PER_ROUND) revertedFor = reason;
    if (reverted > 0) log.info('cookie sesi buatan Tetap Masuk dikembalikan', { id: serviceId, reverted, reason });
    return { persisted: 0, reverted };
  }

  /** A pass that hangs is given up; what it still writes later is as safe as any other write. */
  function runPass(isLast: boolean): Promise<KeepTotals> {
    const reason = state();
    const work = reason === 'on' ? keep(isLast) : giveBack(reason);
    return withTimeLimit(timers, ROUND_TIMEOUT_MS, work, () => {
      throw new Error('RoundTimeout');
    });
  }

  async function runPasses(): Promise<KeepTotals> {
    const totals = { persisted: 0, reverted: 0 };
    do {
      runsAgain = false;
      try {
        const { persisted, reverted } = await runPass(isFinal);
        totals.persisted += persisted;
        totals.reverted += reverted;
      } catch (err) {
        log.warn('putaran Tetap Masuk gagal', { id: serviceId, errName: errName(err) });
      }
    } while (runsAgain && !isOver);
    running = null;
    isFinal = false;
    return totals;
  }

  /** Whoever asks during a round gets one more pass and the totals of all. */
  function round(isLast = false): Promise<KeepTotals> {
    if (isOver || isSuspended) return Promise.resolve({ persisted: 0, reverted: 0 });
    isFinal ||= isLast;
    if (running) runsAgain = true;
    else running = runPasses();
    return running;
  }

  function cancelSchedule() {
    cancelDebounce?.();
    cancelDebounce = null;
    burstStartedAt = null;
  }

  /** Waits for a quiet moment, but not for ever. */
  function schedule() {
    if (isOver || isSuspended) return;
    cancelDebounce?.();
    burstStartedAt ??= timers.monotonicMs();
    const latestMs = burstStartedAt + PERSIST_UNSTABLE_MAX_MS - timers.monotonicMs();
    cancelDebounce = timers.after(Math.max(0, Math.min(PERSIST_DEBOUNCE_MS, latestMs)), () => {
      cancelSchedule();
      void round();
    });
  }

  async function reportDropped() {
    const reason = state();
    if (reason === 'on') return;
    const ending = await cookies.list({ isSession: true });
    const n = ending.filter(({ name }) => authCookieClass(name) !== null).length;
    if (n === 0 || timers.monotonicMs() - lastDroppedEventAt < DROPPED_EVENT_EVERY_MS) return; // each exit asks twice
    lastDroppedEventAt = timers.monotonicMs();
    forensics.record({ kind: 'session_cookies_dropped', svc: serviceId, n, reason });
  }

  const stopListening = cookies.onChanged(({ cookie, cause, isRemoved }) => {
    try {
      forensics.cookieChanged(serviceId, cookie, cause, isRemoved, cookies.replacedWithinMs);
      if (!cause.startsWith('inserted') || !cookie.session) return;
      noteInsertion(cookieKey(cookie));
      if (state() === 'on') schedule();
    } catch (err) {
      log.warn('event cookie Tetap Masuk gagal', { id: serviceId, errName: errName(err) });
    }
  });
  schedule();

  return Object.freeze({
    session,
    round,
    /** Now and then, also when nothing seems to have changed. */
    check(): void {
      const reason = state();
      if (reason === 'on' || revertedFor !== reason) void round();
    },
    /** The person switched keeping on or off. */
    stateChanged(): void {
      revertedFor = null;
      void round();
    },
    /** Nothing is written while the service's data is being cleared. */
    suspend(on: boolean): void {
      isSuspended = on;
      if (on) cancelSchedule();
    },
    /** The browser has everything that is to outlive it, and writes it when it ends. */
    async finish(): Promise<void> {
      await round(true);
      await reportDropped().catch(() => {}); // only a note in the history
    },
    stop(): void {
      isOver = true;
      cancelSchedule();
      stopListening();
    },
  });
}
