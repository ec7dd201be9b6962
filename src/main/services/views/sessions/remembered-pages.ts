// Keeps the address and the session storage of pages that were closed, and gives them back to the pages that follow.
import type { Page } from '../../../../host/api';
import { errName } from '../../../../shared/base/error-name';
import type { ServiceInstance } from '../../../../shared/services/service';
import { resolveKeepSignedIn } from '../../../../shared/services/service-options';
import { createQuietLog } from '../../../base/limits/quiet-log';
import {
  countChars,
  type LiveSession,
  type PendingSession,
  SESSION_CAPTURE_TIMEOUT_MS,
  type StorageEntries,
} from '../../sessions/page-session';
import { snapshotOriginOk } from '../../sessions/page-session-rules';
import { SessionSnapshotStore } from '../../sessions/session-snapshot-store';
import type { ServiceAddresses } from '../service-addresses';
import type { ViewEntry } from '../service-view';
import { ownerOf, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';
import { createPageCaptures, type PageCapture } from './page-capture';

export type RememberedPages = ReturnType<typeof createRememberedPages>;
export type RememberedPagesDeps = {
  application: Pick<
    ViewsDeps,
    'registry' | 'getDefinition' | 'timers' | 'log' | 'now' | 'sessionEvent' | 'onSessionTaken'
  >;
  stage: Stage;
  addresses: Pick<ServiceAddresses, 'effectiveUrl' | 'isOwnPage'>;
};

export function createRememberedPages(deps: RememberedPagesDeps) {
  const { application, stage, addresses } = deps;
  const { registry, log, now, sessionEvent, onSessionTaken } = application;
  const quietLog = createQuietLog(log, now);
  const store = new SessionSnapshotStore();
  /** What they have waiting comes from the application's previous run. */
  const restarted = new Set<string>();
  const captures = createPageCaptures({
    application,
    stage,
    addresses,
    wouldFit: (id, origin, chars) => store.wouldFit(id, origin, chars),
  });
  const isKept = (id: string) => {
    const service = registry.get(id);
    return service !== undefined && resolveKeepSignedIn(service);
  };

  function drop(id: string) {
    store.drop(id);
    restarted.delete(id);
  }

  async function readLive(view: ViewEntry, limitMs: number): Promise<LiveSession | null> {
    try {
      return await captures.readLive(view, limitMs);
    } catch (error) {
      const { id } = view;
      quietLog.debug(`live:${id}`, 'keadaan sesi view hidup gagal dibaca', { id, errName: errName(error) });
      return null;
    }
  }

  return Object.freeze({
    isCapturable: captures.isCapturable,
    capture: captures.capture,
    drop,

    /** Also what a capture with a problem holds: half is better than nothing for somebody who sleeps it by hand. */
    commit({ id }: ViewEntry, { origin, url, home }: PageCapture) {
      if (!isKept(id)) return;
      if (origin) store.putOrigin(id, origin.origin, origin.entries, origin.chars, now());
      store.setUrl(id, url, home, now());
    },

    rememberAddress(view: ViewEntry) {
      const { id, page } = view;
      if (!isKept(id) || page.isDestroyed || page.url === '') return;
      store.setUrl(id, captures.addressOf(view), captures.effectiveUrl(view), now());
    },
    /** The service opens at its start address next time. */
    forgetAddress(id: string) {
      store.setUrl(id, null, '', now());
    },

    /** For the first load of a new view. */
    takeAddress(view: ViewEntry, service: ServiceInstance, home: string, wasAsleep: boolean): string | null {
      const { id } = view;
      const last = resolveKeepSignedIn(service) ? store.takeUrlEntry(id, home) : null;
      const url = last && captures.restorable(view, last.url);
      if (last && url) onSessionTaken(id, view.page.id, { url, home, at: last.at });
      const isRestart = restarted.delete(id);
      if (wasAsleep || url || isRestart) {
        const reason = isRestart ? { reason: 'restart' } : {};
        sessionEvent({ kind: 'wake', svc: id, n: store.pendingOrigins(id), url: url ? 'last' : 'home', ...reason });
      }
      return url;
    },

    /** For a new document, which waits for it: the storage that its origin had, once. */
    takeSessionRestore(page: Page, origin: string): StorageEntries | null {
      const owner = ownerOf(stage, page);
      if (owner?.kind !== 'view' || !snapshotOriginOk(origin) || !isKept(owner.view.id)) return null;
      const { id } = owner.view;
      const taken = store.takeOriginEntry(id, origin);
      if (!taken) return null;
      const { entries, at } = taken;
      sessionEvent({ kind: 'session_restored', svc: id, n: entries.length });
      onSessionTaken(id, page.id, { origin, entries, chars: countChars(entries), at });
      return entries;
    },

    exportPendingSessions: () => store.exportAll(),
    importPendingSessions(sessions: readonly PendingSession[]) {
      for (const { id, url, origins } of sessions) {
        if (!isKept(id)) continue;
        for (const { origin, entries, chars, at } of origins) store.putOrigin(id, origin, entries, chars, at);
        if (url) store.setUrl(id, url.url, url.home, url.at);
        if (store.has(id)) restarted.add(id);
      }
    },
    prunePendingSessions: (cutoff: number, future: number) => store.prune(cutoff, future),

    /** From service to the page that is awake. */
    liveSessionViews(): ReadonlyMap<string, number> {
      const awake = [...stage.views.values()].filter(({ page }) => !page.isDestroyed);
      return new Map(awake.map(({ id, page }) => [id, page.id]));
    },
    /** Ends when every page has answered or had its time. */
    async collectLiveSessions(budgetMs: number, onState: (session: LiveSession) => void) {
      const limitMs = Math.min(budgetMs, SESSION_CAPTURE_TIMEOUT_MS);
      const reads = [...stage.views.values()].filter(captures.isCapturable).map(async (view) => {
        const session = await readLive(view, limitMs);
        if (session) onState(session);
      });
      await Promise.all(reads);
    },
    clear() {
      store.clear();
      restarted.clear();
    },
  });
}
