// Remembers which service the user looked at last, for the next start.
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { CancelTimer, Timers } from '../../base/timing/timers';
import type { ServiceRegistry } from '../../services/registry/registry';

const LAST_SERVICE_SAVE_MS = 1_500;

export type LastServiceDeps = {
  settings: Pick<SettingsService, 'get' | 'update'>;
  registry: Pick<ServiceRegistry, 'get'>;
  timers: Timers;
  log: Pick<Logger, 'warn'>;
};

export function createLastService({ settings, registry, timers, log }: LastServiceDeps) {
  let pending: { id: string | null } | null = null;
  let cancelTimer: CancelTimer | null = null;

  function writeLastService() {
    cancelTimer?.();
    cancelTimer = null;
    const taken = pending;
    pending = null;
    if (!taken || taken.id === settings.get().session.lastServiceId) return;
    if (taken.id !== null && !registry.get(taken.id)) return;
    try {
      settings.update({ session: { lastServiceId: taken.id } });
    } catch (err) {
      log.warn('layanan terakhir gagal dicatat', { err });
    }
  }

  return Object.freeze({
    rememberLastService(id: string | null): void {
      pending = { id };
      cancelTimer?.();
      cancelTimer = timers.after(LAST_SERVICE_SAVE_MS, writeLastService);
    },
    flush: writeLastService,
  });
}
