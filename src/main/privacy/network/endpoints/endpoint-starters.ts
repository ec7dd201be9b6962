// Starts relays and tunnel programs. Their code is loaded with the first one.
import type { NameLookup } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import { SidecarStartError } from '../errors/network-error';
import { DEFAULT_TIMING } from '../network-timing';
import type { EndpointStarters } from './endpoint';
import type { TunnelCommand } from './tunnel-command';

export type EndpointStartersDeps = {
  tunnelCommand: () => TunnelCommand | null;
  /** Finds the proxies. */
  lookup: NameLookup;
  log: Logger;
};

export const createEndpointStarters = ({ tunnelCommand, lookup, log }: EndpointStartersDeps): EndpointStarters => ({
  async relay(upstream, onUpstreamResult) {
    const { startSocksRelay } = await import('./socks-relay');
    return startSocksRelay({ upstream, lookup, onUpstreamResult, log: log.child('relay') });
  },
  async sidecar(config) {
    const cmd = tunnelCommand();
    if (!cmd) throw new SidecarStartError('missing', 'hv-tunnel tidak ada');
    const { startSidecar } = await import('./sidecar');
    return startSidecar({ cmd, config, readyTimeoutMs: DEFAULT_TIMING.sidecarReadyMs, log: log.child('tunnel') });
  },
});
