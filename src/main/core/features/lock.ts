// Gives the app lock a place in the application.
import { createEndings } from '../../../shared/base/endings';
import { isRecord } from '../../../shared/base/identifiers';
import { loadOnce } from '../../../shared/base/load-once';
import type { LockService } from '../../privacy/lock/contract';
import { lockFilePath } from '../../privacy/lock/lock-file';
import { createLockService } from '../../privacy/lock/lock-service';
import { lockUiPart } from '../../privacy/lock/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireLock(deps: FeatureDeps): Feature<LockService, 'lock'> {
  const { host, environment, overrides, userData, core, desktop, features, showWindow, lang, now, timers, log } = deps;
  const { registry, views } = core;
  const { app, power } = host;
  const window = () => deps.mainWindow()?.window() ?? null;
  const ends = createEndings();

  const verifier = loadOnce(async () => {
    const testOverride = overrides.e2e ? environment['HV_TEST_BIOMETRIC'] : undefined;
    const { loadVerifier } = await import('../../privacy/lock/biometric/load-verifier');
    return loadVerifier({ host, testOverride, window, showWindow, timers, log: log.child('biometric') });
  });

  const lock = createLockService({
    path: lockFilePath(userData),
    settings: core.settings,
    services: {
      name: (id) => registry.get(id)?.name ?? null,
      loadedCleanly: registry.loadedCleanly,
      onChange: registry.onChange,
      active: views.active,
      onActiveChange: views.onActiveChange,
      panelShown() {
        const team: unknown = features.team.status();
        return isRecord(team) && Boolean(team['panel']);
      },
    },
    verifier: {
      availability: async () => (await verifier()).availability(),
      verify: async (reasonText) => (await verifier()).verify(reasonText),
    },
    idleSources: {
      systemIdleMs: () => power.idleSeconds() * 1_000,
      // Whoever shares the screen works in other programs meanwhile, and a lock would end the share.
      isInUse: () => window()?.isFocused === true || features.screenShare.status().shares.length > 0,
    },
    onPersistentFailure: core.notices.storeFailed,
    lang,
    now,
    timers,
    log: log.child('lock'),
  });

  /** What a service has said while it was open must not stay on the desktop once it is locked. */
  function closeNotificationsOfLocked() {
    let before = lock.status().lockedServices ?? [];
    return lock.onChange(({ lockedServices = [] }) => {
      for (const id of lockedServices) if (!before.includes(id)) desktop.notifications.closeForInstance(id);
      before = lockedServices;
    });
  }

  return {
    service: lock,
    ui: lockUiPart(lock),
    start() {
      lock.start();
      ends.add(
        closeNotificationsOfLocked(),
        power.onScreenLocked(lock.onSystemLock),
        power.onSuspended(lock.onSystemLock),
        power.onResumed(lock.onSystemResume),
        app.onWindowFocused((focused) => void (focused === window() && lock.noteActivity())),
      );
    },
    stop() {
      ends.endAll();
      lock.stop();
    },
    clearLocalData: lock.clearLocalData,
  };
}
