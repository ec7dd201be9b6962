// Brings the sessions of all pages across a restart: those that sleep and those that are awake.
import { errName } from '../../../shared/base/error-name';
import type { Logger } from '../../base/logging/log';
import { type CancelTimer, systemTimers, type Timers } from '../../base/timing/timers';
import {
  type LastUrl,
  type LiveSession,
  type OriginCapture,
  type PendingSession,
  SESSION_CAPTURE_TIMEOUT_MS,
  SNAPSHOT_TOTAL_MAX_CHARS,
} from './page-session';
import { snapshotOriginOk } from './page-session-rules';
import type { NewSessionEvent } from './session-events';
import {
  countParts,
  dropStale,
  freshTimes,
  type LiveRecord,
  mergeSession,
  packContent,
  type SnapshotsContent,
} from './snapshots-content';
import { createSnapshotsFile, type SnapshotsFileDeps } from './snapshots-file';

export const SNAPSHOTS_FILE = 'session-snapshots.bin';

const SNAPSHOT_FIRST_CAPTURE_MS = 60_000;
const SNAPSHOT_CAPTURE_INTERVAL_MS = 120_000;
const SNAPSHOT_EXIT_BUDGET_MS = 1_000;
const SNAPSHOT_LOGOUT_EVENT_GAP_MS = 10 * 60_000;

/** What the service views do with the sessions of their pages. */
export type PageSessions = {
  exportPendingSessions(): readonly PendingSession[];
  importPendingSessions(sessions: readonly PendingSession[]): void;
  dropPendingSession(serviceId: string): void;
  /** Answers the services that lost something. */
  prunePendingSessions(cutoff: number, future: number): readonly string[];
  /** From service to the page that is awake. */
  liveSessionViews(): ReadonlyMap<string, number>;
  collectLiveSessions(budgetMs: number, onState: (session: LiveSession) => void): Promise<void>;
};

export type SessionSnapshotsDeps = {
  /** The service exists, is switched on, and its person wants to stay signed in. */
  serviceAllowed: (serviceId: string) => boolean;
  serviceKnown: (serviceId: string) => boolean;
  /** The list of services was read whole. */
  registryLoaded: () => boolean;
  views: PageSessions;
  record: (event: NewSessionEvent) => void;
  log: Logger;
  timers?: Timers;
  /** The time of day. */
  now?: () => number;
} & Pick<SnapshotsFileDeps, 'path' | 'secrets' | 'storeSecure'>;
export type SessionSnapshots = ReturnType<typeof createSessionSnapshots>;

export function createSessionSnapshots(deps: SessionSnapshotsDeps) {
  const { serviceAllowed, serviceKnown, registryLoaded, views, record, log, path, secrets, storeSecure } = deps;
  const { timers = systemTimers, now = Date.now } = deps;
  const noteDiscarded = (svc: string | null, reason: string) => record({ kind: 'snapshot_discarded', svc, reason });
  const file = createSnapshotsFile({
    path,
    secrets,
    storeSecure,
    log,
    now,
    onDiscarded: (reason) => noteDiscarded(null, reason),
  });

  let isLoaded = false;
  let isOn = false;
  let isOver = false;
  let cancelTick: CancelTimer | null = null;
  /** Set from the beginning of an exit: views that close from then on still count as awake. */
  let exit: { views: ReadonlyMap<string, number>; done: Promise<void> } | null = null;

  const live = new Map<string, LiveRecord>();
  /** Sessions of services that a damaged service list does not name; they may be back after the next start. */
  const parked = new Map<string, PendingSession>();
  const lastLogoutAt = new Map<string, number>();

  // Captures that began before a service was forgotten must not bring it back.
  let epoch = 0;
  let clearedAt = 0;
  const forgottenAt = new Map<string, number>();

  const isActive = () => isOn && !isOver;

  /** All that is to be there after a restart. */
  function build(): SnapshotsContent {
    const awake = exit?.views ?? views.liveSessionViews();
    for (const [id, { pageId }] of live) if (awake.get(id) !== pageId) live.delete(id);
    for (const id of parked.keys()) if (serviceKnown(id)) parked.delete(id);

    const pending = new Map(views.exportPendingSessions().map((session) => [session.id, session]));
    const ids = [...new Set([...pending.keys(), ...live.keys()])].filter(serviceAllowed);
    const sessions = ids.map((id) => mergeSession(id, live.get(id), pending.get(id)));
    return packContent([...sessions, ...parked.values()].map((session) => dropStale(session, now())));
  }

  function keepLive(id: string, record: LiveRecord) {
    const others = [...live].reduce((sum, [other, { capture }]) => sum + (other === id ? 0 : (capture?.chars ?? 0)), 0);
    const { capture } = record;
    const isTooMuch = capture !== null && others + capture.chars > SNAPSHOT_TOTAL_MAX_CHARS;
    live.set(id, isTooMuch ? { ...record, capture: { ...capture, entries: [], chars: 0 } } : record);
  }

  async function collect(budgetMs: number) {
    const begun = epoch;
    await views.collectLiveSessions(budgetMs, ({ id, pageId, origin, entries, chars, url, home }) => {
      const isOutdated = clearedAt > begun || (forgottenAt.get(id) ?? 0) > begun;
      if (isOver || isOutdated || !serviceAllowed(id)) return;
      const at = now();
      const capture = { origin, at, entries, chars };
      keepLive(id, { pageId, capture, url: url === null ? null : { url, home, at } });
    });
  }

  const collectAll = () =>
    collect(SESSION_CAPTURE_TIMEOUT_MS).catch((err) =>
      log.warn('sesi halaman: tangkapan terakhir gagal', { errName: errName(err) }),
    );

  async function tick() {
    if (!isActive() || exit) return;
    const { from, to } = freshTimes(now());
    for (const id of views.prunePendingSessions(from, to)) noteDiscarded(id, 'expired');
    await collect(SESSION_CAPTURE_TIMEOUT_MS);
    if (isActive() && !exit) await file.writeIfDue(build());
  }

  function schedule(delayMs: number) {
    if (cancelTick || !isActive() || exit) return;
    const cancel = timers.after(delayMs, async () => {
      await tick().catch((err) => log.warn('sesi halaman: putaran berkala gagal', { errName: errName(err) }));
      if (cancelTick !== cancel) return; // an exit began meanwhile
      cancelTick = null;
      schedule(SNAPSHOT_CAPTURE_INTERVAL_MS);
    });
    cancelTick = cancel;
  }

  function cancelSchedule() {
    cancelTick?.();
    cancelTick = null;
  }

  function restore(stored: readonly PendingSession[]) {
    const isParking = !registryLoaded();
    if (isParking) log.warn('sesi halaman: daftar layanan tidak dimuat utuh; layanan tak dikenal dibawa apa adanya');
    const wanted: PendingSession[] = [];
    for (const session of stored) {
      const { id, url } = session;
      const isParked = isParking && !serviceKnown(id);
      if (forgottenAt.has(id) || !(isParked || serviceAllowed(id))) continue;
      const origins = session.origins.filter(({ origin, entries }) => snapshotOriginOk(origin) && entries.length > 0);
      const whole = { id, url, origins };
      const fresh = dropStale(whole, now());
      if (countParts(fresh) < countParts(whole) && !isParked) noteDiscarded(id, 'expired');
      if (countParts(fresh) === 0) continue;
      if (isParked) parked.set(id, fresh);
      else wanted.push(fresh);
    }
    views.importPendingSessions(wanted);
    file.writeIfChanged(build()); // without what was left out
  }

  /** The service's sessions are gone everywhere, also from captures that are still on their way. */
  function drop(id: string) {
    forgottenAt.set(id, ++epoch);
    live.delete(id);
    parked.delete(id);
    views.dropPendingSession(id);
  }

  function isHeld(id: string): boolean {
    const record = live.get(id);
    return (
      file.holds(id) ||
      parked.has(id) ||
      (record !== undefined && ((record.capture?.entries.length ?? 0) > 0 || record.url !== null)) ||
      views.exportPendingSessions().some((session) => session.id === id)
    );
  }

  function writeNow() {
    if (!isActive()) return;
    try {
      file.write(build());
    } catch (err) {
      log.warn('sesi halaman: tulis gagal', { errName: errName(err) });
    }
  }

  return Object.freeze({
    /** Before any service view exists, so that the first page already finds its session. */
    load(): void {
      if (isLoaded || isOver) return;
      isLoaded = true;
      const stored = file.open();
      if (!stored) return;
      isOn = true;
      try {
        if (stored.length > 0) restore(stored);
      } catch (err) {
        file.discard('corrupt');
        log.warn('sesi halaman: berkas gagal dimuat', { errName: errName(err) });
      }
      schedule(SNAPSHOT_FIRST_CAPTURE_MS);
    },

    /** The service was removed, switched off or cleared, or its person no longer wants to stay signed in. */
    forget(id: string): void {
      lastLogoutAt.delete(id);
      drop(id);
      writeNow();
    },

    /** The site signed its user out. */
    invalidate(id: string): void {
      const wasHeld = isActive() && isHeld(id);
      drop(id);
      if (!wasHeld) return;
      writeNow();
      const sinceMs = now() - (lastLogoutAt.get(id) ?? Number.NEGATIVE_INFINITY);
      if (sinceMs >= 0 && sinceMs < SNAPSHOT_LOGOUT_EVENT_GAP_MS) return;
      lastLogoutAt.set(id, now());
      noteDiscarded(id, 'logout');
    },

    /** Also while nothing is kept. */
    clear(): void {
      clearedAt = ++epoch;
      for (const map of [live, parked, lastLogoutAt]) map.clear();
      for (const { id } of views.exportPendingSessions()) views.dropPendingSession(id);
      file.remove();
    },

    /** What the service's next page will get back. */
    waitingFor: (id: string): readonly OriginCapture[] =>
      views.exportPendingSessions().find((session) => session.id === id)?.origins ?? [],

    /** The session that a service had on another computer. False: it is not on the disk, where sessions should be. */
    adopt(session: PendingSession): boolean {
      const { id } = session;
      views.importPendingSessions([session]);
      writeNow();
      return !isActive() || !serviceAllowed(id) || session.origins.length === 0 || file.holds(id);
    },

    /** A page has taken a part back, which must stay in the file until the page is read again. */
    noteTaken(id: string, pageId: number, part: LastUrl | OriginCapture): void {
      if (!isActive() || !serviceAllowed(id)) return;
      const known = live.get(id);
      const record = known?.pageId === pageId ? known : { pageId, capture: null, url: null };
      keepLive(id, 'origin' in part ? { ...record, capture: part } : { ...record, url: part });
    },

    /** One last capture and write. Never fails; a second call waits for the first. */
    flushForExit(budgetMs = SNAPSHOT_EXIT_BUDGET_MS): Promise<void> {
      if (exit) return exit.done;
      if (!isActive()) return Promise.resolve();
      cancelSchedule();
      const awake = new Map(views.liveSessionViews());
      const done = collect(Math.min(budgetMs, SESSION_CAPTURE_TIMEOUT_MS))
        .catch((err) => log.warn('sesi halaman: tangkapan terakhir gagal', { errName: errName(err) }))
        .then(writeNow);
      exit = { views: awake, done };
      return done;
    },

    /** At once, with what is known. */
    writeNow,

    /** A capture and a write, after which all goes on. */
    async persistNow(): Promise<void> {
      if (!isActive()) return;
      await collectAll();
      writeNow();
    },

    /** A capture, and a write only if it has brought something new. */
    async persistNews(): Promise<void> {
      if (!isActive()) return;
      await collectAll();
      if (isActive()) file.writeIfChanged(build());
    },

    /** The exit was called off. */
    resumeAfterAbort(): void {
      if (!exit) return;
      exit = null;
      schedule(SNAPSHOT_CAPTURE_INTERVAL_MS);
    },

    tick,

    dispose(): void {
      isOver = true;
      file.close();
      cancelSchedule();
      live.clear();
    },
  });
}
