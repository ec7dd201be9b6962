// Puts together what keeps people signed in: the history of sign-ins, the keeper of cookies and the sessions of pages.
import { join } from 'node:path';
import type { Host, Session } from '../../../host/api';
import { resolveKeepSignedIn } from '../../../shared/services/service-options';
import { parseAddress } from '../../base/addresses/address-policy';
import type { TestOverrides } from '../../base/development/test-overrides';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import { getDefinition } from '../catalog/catalog';
import type { ServiceRegistry } from '../registry/registry';
import { type CookieStoreVerdict, cookieStoreSecurity } from './cookie-store-security';
import { createNewSignIns } from './new-sign-ins';
import { createSessionForensics } from './session-forensics';
import { createSessionKeepService } from './session-keep-service';
import { createSessionKeeper } from './session-keeper';
import { FORENSICS_FILE, openForensicsStore } from './session-log';
import { createSessionSnapshots, type PageSessions, SNAPSHOTS_FILE } from './session-snapshots';

export type SignInsDeps = {
  host: Pick<Host, 'app' | 'secrets'>;
  userData: string;
  registry: Pick<ServiceRegistry, 'get' | 'loadedCleanly'>;
  /** They exist later. */
  pages: () => PageSessions;
  isServiceLocked: (id: string) => boolean;
  overrides: Pick<TestOverrides, 'cookieStoreSecure' | 'serviceUrls'>;
  timers: Timers;
  log: Logger;
};

export function createSignIns(deps: SignInsDeps) {
  const { host, userData, registry, pages, isServiceLocked, overrides, timers, log } = deps;
  const { app, secrets } = host;
  let verdict: CookieStoreVerdict | null = null;

  function storeVerdict(): CookieStoreVerdict {
    if (verdict) return verdict;
    if (!app.isReady) return { secure: false, reason: 'unencrypted_build' }; // nobody knows yet
    verdict = cookieStoreSecurity({
      platform: app.platform,
      isPackaged: app.isPackaged,
      linuxBackend: secrets.backend,
      linuxEncryptionAvailable: secrets.isAvailable(),
      testSecure: overrides.cookieStoreSecure,
    });
    log.info('penyimpanan cookie sesi', { verdict });
    return verdict;
  }

  function keepsSignedIn(id: string): boolean {
    const service = registry.get(id);
    return service !== undefined && resolveKeepSignedIn(service);
  }

  function serviceOrigin(id: string): string | null {
    const service = registry.get(id);
    const address = service && (overrides.serviceUrls.get(service.type) ?? service.url);
    return parseAddress(address)?.origin ?? null;
  }

  const forensics = createSessionForensics({
    store: openForensicsStore({ path: join(userData, FORENSICS_FILE), log, timers }),
    log,
    onSiteLogout: (id) => snapshots.invalidate(id),
    timers,
  });
  const keeper = createSessionKeeper({
    log,
    forensics,
    keepSignedIn: keepsSignedIn,
    storeVerdict,
    serviceOrigin,
    timers,
  });
  const snapshots = createSessionSnapshots({
    path: join(userData, SNAPSHOTS_FILE),
    secrets,
    storeSecure: () => storeVerdict().secure,
    serviceAllowed: (id) => registry.get(id)?.enabled === true && keepsSignedIn(id),
    serviceKnown: (id) => registry.get(id) !== undefined,
    registryLoaded: registry.loadedCleanly,
    views: {
      exportPendingSessions: () => pages().exportPendingSessions(),
      importPendingSessions: (sessions) => pages().importPendingSessions(sessions),
      dropPendingSession: (id) => pages().dropPendingSession(id),
      prunePendingSessions: (...times) => pages().prunePendingSessions(...times),
      liveSessionViews: () => pages().liveSessionViews(),
      collectLiveSessions: (...options) => pages().collectLiveSessions(...options),
    },
    record: forensics.record,
    log,
    timers,
  });
  forensics.record({ kind: 'app_start', svc: null, clean: forensics.previousRunClean() });

  const newSignIns = createNewSignIns({ timers, log });

  return Object.freeze({
    /** Before the first page of the service's storage session. */
    attach(id: string, session: Session) {
      keeper.attach(id, session);
      newSignIns.follow(session, () => {
        void snapshots.persistNews(); // a part of the sign-in may lie in Session Storage
        return keeper.round(id, true);
      });
    },
    forensics,
    keeper,
    snapshots,
    info: createSessionKeepService({
      services: registry,
      getDefinition,
      isServiceLocked,
      storeVerdict,
      keeper,
      forensics,
      snapshots,
      timers,
    }),
    /** While the person clears a service's data. */
    clearing: {
      onStorageClearing(id: string) {
        keeper.suspend(id, true);
        forensics.storageClearing(id, 'user');
        snapshots.forget(id);
      },
      onStorageCleared: (id: string) => keeper.suspend(id, false),
    },
  });
}
