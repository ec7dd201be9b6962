// What the settings page shows and changes of camera and microphone: who may use them, who does now, and for a short
// while the names of the devices.

import type { ListedMediaPermission, RevokeResult } from '../../../shared/services/media-permission';
import { SCREEN_SHARE_LIMITS } from '../../../shared/sharing/call-contract';
import type { Logger } from '../../base/logging/log';
import { systemTimers, type Timers } from '../../base/timing/timers';
import type { MediaKindChoice } from './media-kinds';
import type { MediaUsageTracker } from './media-usage';
import type { PermissionStore } from './permission-store';

const LEASE_MS = SCREEN_SHARE_LIMITS.devicesLeaseMs;

export type MediaPermissionServiceDeps = {
  store: Pick<PermissionStore, 'entries' | 'revoke'>;
  usage: Pick<MediaUsageTracker, 'inUse' | 'mayBeInUse' | 'forget'>;
  services: {
    get(id: string): { id: string; type: string; name: string } | null | undefined;
    ids(): readonly string[];
  };
  /** Ends everything that the service's pages capture. A sleeping service stays asleep. */
  reload: (serviceId: string) => void;
  log: Logger;
  timers?: Pick<Timers, 'monotonicMs'>;
  now?: () => number;
};
export type MediaPermissionService = ReturnType<typeof createMediaPermissionService>;

export function createMediaPermissionService(deps: MediaPermissionServiceDeps) {
  const { store, usage, services, reload, log, timers = systemTimers, now = Date.now } = deps;
  let leaseEndsAt: number | null = null;

  /** Answers whether the service's pages, as far as anybody knows, no longer use the device. */
  function endUse(id: string): boolean {
    try {
      reload(id);
      usage.forget(id);
      return true;
    } catch (err) {
      log.warn('muat ulang setelah cabut izin gagal', { id, err });
      return false;
    }
  }

  return Object.freeze({
    list(): ListedMediaPermission[] {
      return store.entries().flatMap(({ id, audio, video, at }) => {
        const service = services.get(id);
        if (!service) return [];
        const { type: serviceType, name: serviceName } = service;
        return [
          { instanceId: id, serviceType, serviceName, audio, video, grantedAt: at, inUse: usage.inUse(id, 'all') },
        ];
      });
    },

    /** A page keeps what it already captures until it is loaded again. */
    async revoke(target: string, choice: MediaKindChoice, options: { reload?: boolean } = {}): Promise<RevokeResult> {
      const ids = target === 'all' ? services.ids() : services.get(target) ? [target] : [];
      let revoked = 0;
      let stillInUse = false;
      for (const id of ids) {
        const lost = store.revoke(id, choice);
        revoked += lost;
        if (!usage.mayBeInUse(id, choice)) continue;
        if (options.reload === true) stillInUse = !endUse(id) || stillInUse;
        else if (lost > 0) stillInUse = true;
      }
      if (revoked > 0) {
        log.info('izin kamera/mikrofon dicabut', { scope: target === 'all' ? 'all' : 'one', kind: choice, revoked });
      }
      return { revoked, stillInUse };
    },

    /** The page may read the names of devices while it keeps asking for this; answers until when. */
    watchDevices(on: boolean): { until: number | null } {
      leaseEndsAt = on ? timers.monotonicMs() + LEASE_MS : null;
      return { until: on ? now() + LEASE_MS : null };
    },

    devicesLeaseActive: (): boolean => leaseEndsAt !== null && timers.monotonicMs() < leaseEndsAt,
  });
}
