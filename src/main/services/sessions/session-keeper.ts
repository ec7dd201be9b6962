// Keeps people signed in across restarts. Many sites hold a sign-in in cookies that end with the browser; the keeper
// lets those last, service by service, as long as the person wants it and the browser's cookie file is encrypted.
import type { Session } from '../../../host/api';
import type { CookiePersistence } from '../../../shared/services/session-info';
import type { Logger } from '../../base/logging/log';
import { withTimeLimit } from '../../base/timing/time-limit';
import { type CancelTimer, systemTimers, type Timers } from '../../base/timing/timers';
import type { CookieStoreVerdict } from './cookie-store-security';
import { createKeptSession, type KeepState, type KeepTotals, type KeptSession } from './kept-session';
import type { SessionForensics } from './session-forensics';

const PERSIST_INTERVAL_MS = 5 * 60_000;
const PERSIST_EXIT_BUDGET_MS = 1_500;

export type SessionKeeperDeps = {
  log: Logger;
  forensics: Pick<SessionForensics, 'cookieChanged' | 'noteSelfWrite' | 'persisted' | 'record'>;
  /** The service exists and its person wants to stay signed in. */
  keepSignedIn: (serviceId: string) => boolean;
  storeVerdict: () => CookieStoreVerdict;
  /** Of the address that the service starts at. */
  serviceOrigin: (serviceId: string) => string | null;
  timers?: Timers;
  /** The time of day. */
  now?: () => number;
};
export type SessionKeeper = ReturnType<typeof createSessionKeeper>;

export function createSessionKeeper(deps: SessionKeeperDeps) {
  const { log, forensics, keepSignedIn, storeVerdict, serviceOrigin, timers = systemTimers, now = Date.now } = deps;
  const attached = new Map<string, KeptSession>();
  let cancelChecks: CancelTimer | null = null;
  let isOver = false;

  function stateOf(serviceId: string): KeepState {
    if (!keepSignedIn(serviceId)) return 'off';
    const verdict = storeVerdict();
    return verdict.secure ? 'on' : verdict.reason;
  }

  function detach(serviceId: string) {
    attached.get(serviceId)?.stop();
    attached.delete(serviceId);
  }

  return Object.freeze({
    /** Call it before the session's first page loads, so that no cookie is missed. */
    attach(serviceId: string, session: Pick<Session, 'cookies'>): void {
      if (isOver || attached.get(serviceId)?.session === session) return;
      detach(serviceId);
      const kept = createKeptSession({
        serviceId,
        session,
        state: () => stateOf(serviceId),
        serviceOrigin: () => serviceOrigin(serviceId),
        forensics,
        log,
        timers,
        now,
      });
      attached.set(serviceId, kept);
      cancelChecks ??= timers.every(PERSIST_INTERVAL_MS, () => {
        for (const one of attached.values()) one.check();
      });
    },

    detach,

    persistence(serviceId: string): CookiePersistence {
      const state = stateOf(serviceId);
      if (state === 'off') return 'off';
      return state === 'on' ? 'active' : 'insecure_store';
    },

    suspend: (serviceId: string, on: boolean) => attached.get(serviceId)?.suspend(on),
    keepChanged: (serviceId: string) => attached.get(serviceId)?.stateChanged(),

    round: async (serviceId: string, isFinal = false): Promise<KeepTotals> =>
      (await attached.get(serviceId)?.round(isFinal)) ?? { persisted: 0, reverted: 0 },

    /** Answers when the browser has all that it shall write at its end, or when the time is up. Never fails. */
    async beforeExit(budgetMs = PERSIST_EXIT_BUDGET_MS): Promise<void> {
      const work = Promise.allSettled([...attached.values()].map((kept) => kept.finish()));
      await withTimeLimit<unknown>(timers, budgetMs, work, () => {});
    },

    dispose(): void {
      isOver = true;
      cancelChecks?.();
      for (const id of [...attached.keys()]) detach(id);
    },
  });
}
