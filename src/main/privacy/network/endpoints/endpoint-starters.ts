// Starts tunnel programs. Their code is loaded with the first one.
import type { Logger } from '../../../base/logging/log';
import { SidecarStartError } from '../errors/network-error';
import { DEFAULT_TIMING } from '../network-timing';
import type { EndpointStarters } from './endpoint';
import type { TunnelCommand } from './tunnel-command';

export type EndpointStartersDeps = { tunnelCommand: () => TunnelCommand | null; log: Logger };

export const createEndpointStarters = ({ tunnelCommand, log }: EndpointStartersDeps): EndpointStarters => ({
  async sidecar(config) {
    // Asked anew for each start, so a program that was missing before can be found by a later
    // attempt.
    const cmd = tunnelCommand();
    if (!cmd) throw new SidecarStartError('missing', 'hv-tunnel tidak ada');
    // The module is evaluated on the first import and reused afterwards; a missing program fails
    // before it is loaded at all.
    const { startSidecar } = await import('./sidecar');
    return startSidecar({ cmd, config, readyTimeoutMs: DEFAULT_TIMING.sidecarReadyMs, log: log.child('tunnel') });
  },
});
