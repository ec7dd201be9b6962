// What the rest of the application asks about staying signed in.

import { attemptAll } from '../../../shared/base/attempt';
import type { ServiceDefinition } from '../../../shared/services/catalog';
import type { ServiceInstance } from '../../../shared/services/service';
import { resolveKeepSignedIn, resolvePageVisibilityMode } from '../../../shared/services/service-options';
import type { SessionKeepInfo } from '../../../shared/services/session-info';
import { systemTimers, type Timers } from '../../base/timing/timers';
import type { CookieStoreVerdict } from './cookie-store-security';
import type { SessionForensics } from './session-forensics';
import type { SessionKeeper } from './session-keeper';
import type { SessionSnapshots } from './session-snapshots';

/**
 * A gap of exactly this length is enough, because the check below refuses only what is shorter.
 */
const NETWORK_BACK_EVERY_MS = 10 * 60_000;

export type SessionKeepServiceDeps = {
  services: { get: (id: string) => ServiceInstance | undefined };
  getDefinition: (type: string) => ServiceDefinition | undefined;
  isServiceLocked: (id: string) => boolean;
  storeVerdict: () => CookieStoreVerdict;
  keeper: Pick<SessionKeeper, 'persistence'>;
  forensics: Pick<SessionForensics, 'infoFor' | 'record' | 'summaryByType' | 'clear'>;
  snapshots: Pick<SessionSnapshots, 'clear'>;
  /**
   * Only differences between two readings are used, so a change of the system's time of day does
   * not disturb the limit.
   */
  timers?: Pick<Timers, 'monotonicMs'>;
};
export type SessionKeepService = ReturnType<typeof createSessionKeepService>;

export function createSessionKeepService(deps: SessionKeepServiceDeps) {
  const { services, getDefinition, isServiceLocked, storeVerdict, keeper, forensics, snapshots } = deps;
  const { timers = systemTimers } = deps;
  // One value for the whole application, not one per service. Starting at minus infinity lets the
  // first call through whatever the clock reads; starting at 0 would swallow the calls of the
  // first ten minutes on a clock that begins at 0.
  let networkBackAt = Number.NEGATIVE_INFINITY;

  return Object.freeze({
    /** Null for an unknown service. */
    info(id: string): SessionKeepInfo | null {
      const service = services.get(id);
      if (!service) return null;
      const verdict = storeVerdict();
      // Asked once, so that the `locked` flag and the hiding of the history agree within one
      // answer.
      const locked = isServiceLocked(id);
      // With a secure store the key `insecureReason` is absent rather than undefined, since
      // spreading `false` adds nothing. While the service is locked, the forensics are not even
      // asked.
      return {
        keepSignedIn: resolveKeepSignedIn(service),
        cookiePersistence: keeper.persistence(id),
        ...(!verdict.secure && { insecureReason: verdict.reason }),
        pageVisibility: resolvePageVisibilityMode(getDefinition(service.type), service),
        locked,
        ...(locked ? { counters: null, events: [] } : forensics.infoFor(id)),
      };
    },

    // Every call is recorded; the ten-minute limit applies only to `noteNetworkBack`.
    noteNetworkChange: (id: string, reason: 'profile' | 'config') =>
      forensics.record({ kind: 'network_changed', svc: id, reason }),

    noteNetworkBack(): void {
      if (timers.monotonicMs() - networkBackAt < NETWORK_BACK_EVERY_MS) return;
      networkBackAt = timers.monotonicMs();
      forensics.record({ kind: 'network_changed', svc: null, reason: 'back' });
    },

    // The forensics get a lookup from id to type, and an id that is no longer known gives null.
    summaryByType: () => forensics.summaryByType((id) => services.get(id)?.type ?? null),

    // Both functions are handed over detached from their objects, so whatever is supplied as
    // `forensics` or `snapshots` must have a `clear` that works without `this`.
    clearLocalData: () => attemptAll([forensics.clear, snapshots.clear]),
  });
}
