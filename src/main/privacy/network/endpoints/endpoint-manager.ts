// Keeps at most one endpoint for each profile; all services and tests of that profile share it.
import { createEvent } from '../../../../shared/base/event';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { systemTimers, type Timers } from '../../../base/timing/timers';
import { EndpointStartError, UNKNOWN } from '../errors/network-error';
import { DEFAULT_TIMING } from '../network-timing';
import { Endpoint, type EndpointChange, type EndpointDeps, type EndpointInfo, type EndpointStarters } from './endpoint';
import { type ActiveEndpoint, type EndpointSpec, fingerprintOf } from './endpoint-spec';
import type { ProxyAuth } from './local-proxy';

export type EndpointManagerOptions = {
  log: Logger;
  starters: EndpointStarters;
  /** In place of the usual ones, for tests. */
  idleMs?: number | undefined;
  timers?: Timers;
};
export type EndpointManager = ReturnType<typeof createEndpointManager>;

/**
 * Indexed by the number of restarts tried since the count was last cleared. Crashes alone halt an
 * endpoint at the fifth, after the first four delays; the longer ones are reached when restarts
 * fail as well.
 */
const RESTART_DELAYS_MS = [1_000, 2_000, 5_000, 10_000, 30_000, 60_000];
/**
 * Handed out as one shared object for profiles without an entry, so callers must not change it or
 * its list.
 */
const UNUSED: EndpointInfo = Object.freeze({ state: 'idle', error: null, holders: [], tunnel: null });

export function createEndpointManager(options: EndpointManagerOptions) {
  const { log, starters, idleMs, timers = systemTimers } = options;
  // The fingerprint is kept beside the endpoint to tell whether the next `acquire` still wants the
  // same settings.
  const entries = new Map<string, { endpoint: Endpoint; fingerprint: string }>();
  const changed = createEvent<EndpointChange>((err) => log.error('pendengar endpoint gagal', { err }));
  const stateChanged = createEvent<string>((err) => log.error('pendengar status endpoint gagal', { err }));
  let isDisposed = false;

  const deps: EndpointDeps = {
    starters,
    idleMs: idleMs ?? DEFAULT_TIMING.sidecarIdleMs,
    restartDelaysMs: RESTART_DELAYS_MS,
    timers,
    log,
    quietLog: createQuietLog(log, timers.monotonicMs),
    onChange: changed.emit,
    onState: stateChanged.emit,
  };
  const find = (profileId: string) => entries.get(profileId)?.endpoint;

  return Object.freeze({
    /** Fails with an `EndpointStartError`, or with what `specFn` throws. */
    async acquire(profileId: string, holder: string, specFn: () => EndpointSpec): Promise<ActiveEndpoint> {
      if (isDisposed) throw new EndpointStartError(UNKNOWN);
      // Built before anything is touched: if `specFn` throws, the running endpoint and its holders
      // stay as they were.
      const spec = specFn();
      const fingerprint = fingerprintOf(spec);
      const known = entries.get(profileId);
      // Equal settings lead to the same endpoint, even when it has failed or is halted; it decides
      // itself whether it may start.
      if (known?.fingerprint === fingerprint) return known.endpoint.acquire(holder);
      const endpoint = new Endpoint(profileId, spec, deps, known?.endpoint);
      // Entered before the wait below, so that another `acquire` with the same settings finds this
      // endpoint instead of building one more. The constructor has already copied the holders of
      // the old one.
      entries.set(profileId, { endpoint, fingerprint });
      if (known) await known.endpoint.kill();
      return endpoint.acquire(holder);
    },
    release: (profileId: string, holder: string) => find(profileId)?.release(holder),
    /** Lets a tunnel start again that was halted after too many crashes. */
    resume: (profileId: string) => find(profileId)?.resume(),
    current: (profileId: string) => find(profileId)?.active ?? null,
    info: (profileId: string) => find(profileId)?.info() ?? UNUSED,

    // Finds the login for a tunnel by its port. A profile's own proxy is passed over even if its
    // port is the same, and so is a tunnel that is not up at the moment.
    findLocal(port: number): { profileId: string; auth: ProxyAuth | null } | null {
      for (const [profileId, { endpoint }] of entries) {
        const { active } = endpoint;
        if (active?.local && active.proxy.port === port) return { profileId, auth: active.auth };
      }
      return null;
    },

    /** Stops the profile's endpoint and forgets its holders. */
    async invalidate(profileId: string): Promise<void> {
      const endpoint = find(profileId);
      // Removed before the wait, so an `acquire` meanwhile builds a new endpoint and doesn't meet
      // the dying one. The state is announced here because `kill` says nothing itself.
      entries.delete(profileId);
      await endpoint?.kill();
      stateChanged.emit(profileId);
    },

    onChange: changed.on,
    onState: stateChanged.on,

    async shutdown(): Promise<void> {
      // Set first, so that no new endpoint can appear while the others are being stopped.
      isDisposed = true;
      const all = [...entries.values()];
      entries.clear();
      // `kill` marks an endpoint as dead at once; `whenSettled` then waits for a start under way,
      // which sees the mark and stops its own tunnel.
      await Promise.all(all.flatMap(({ endpoint }) => [endpoint.kill(), endpoint.whenSettled()]));
    },
  });
}
