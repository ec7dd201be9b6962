// Learns from the loads of services' pages how a profile is doing. It only takes notes: it blocks and reloads nothing.
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { ServiceBinding } from '../bindings/service-bindings';
import { profileOf } from '../bindings/service-route';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import { classifyEngineError, isProxyLoadError } from '../errors/classify-errors';
import { networkError } from '../errors/network-error';
import { DEFAULT_TIMING } from '../network-timing';
import type { LoadResult } from '../platform/platform-contract';
import type { ProfileStore } from '../profiles/profile-store';
import type { ProfileStatuses } from './profile-statuses';

/** Closed, reset, and ended without an answer. */
const PROXYISH_LOAD_CODES = [-100, -101, -324];

export type LoadWatchDeps = {
  store: Pick<ProfileStore, 'peek'>;
  endpoints: Pick<EndpointManager, 'info'>;
  statuses: Pick<ProfileStatuses, 'fail' | 'heal'>;
  now: () => number;
  timers: Timers;
  quietLog: QuietLog;
};

export type LoadWatch = ReturnType<typeof createLoadWatch>;

export function createLoadWatch({ store, endpoints, statuses, now, timers, quietLog }: LoadWatchDeps) {
  const handshakeTimers = new Map<string, CancelTimer>();

  function forget(profileId: string) {
    handshakeTimers.get(profileId)?.();
    handshakeTimers.delete(profileId);
  }

  function watchHandshake(profileId: string) {
    if (store.peek(profileId)?.type !== 'wireguard' || handshakeTimers.has(profileId)) return;
    const since = now();
    const look = () => {
      forget(profileId);
      if (Date.parse(endpoints.info(profileId).tunnel?.handshakeAt ?? '') >= since) return;
      statuses.fail(profileId, networkError('tunnel', 'net.tunnelHandshake'));
      quietLog.warn(`handshake:${profileId}`, 'server WireGuard tidak membalas setelah galat muat', { profileId });
    };
    handshakeTimers.set(profileId, timers.after(DEFAULT_TIMING.handshakeWaitMs, look));
  }

  return Object.freeze({
    onLoad(binding: ServiceBinding, result: LoadResult) {
      const { state } = binding.route;
      const profileId = profileOf(state);
      // A blocked service fails for want of a route; why it has none is known, and says more.
      if (state.name === 'blocked' || profileId === null) return;
      if (result.ok) {
        if (state.name !== 'routed') return;
        forget(profileId);
        statuses.heal(profileId);
      } else if (isProxyLoadError(result.code, result.description) || PROXYISH_LOAD_CODES.includes(result.code)) {
        statuses.fail(profileId, endpoints.info(profileId).error ?? classifyEngineError(result.code));
        watchHandshake(profileId);
      }
    },
    forget,
    stop: () => [...handshakeTimers.keys()].forEach(forget),
  });
}
