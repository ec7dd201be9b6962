// The way that a service's requests take out of the computer. Everything that changes it goes through here, and each
// change waits for its turn in the binding's queue.
import type { Session } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { ActiveEndpoint } from '../endpoints/endpoint-spec';
import { FAIL_CLOSED_PROXY, leaveOldRoute } from './session-proxies';

type OpenState =
  /** The computer's own way. */
  | { readonly name: 'system' }
  | { readonly name: 'routed'; readonly profileId: string; readonly endpoint: ActiveEndpoint };
/** The session lets nothing out. */
type ClosedState =
  /** No way has been chosen yet. */
  | { readonly name: 'new' }
  /** The profile's endpoint is being started, or is expected back. */
  | { readonly name: 'switching'; readonly profileId: string }
  /** The profile's way has failed: only a new attempt leads out. */
  | { readonly name: 'blocked'; readonly profileId: string };
export type RouteState = OpenState | ClosedState | { readonly name: 'removed' };
export type ServiceRoute = ReturnType<typeof createServiceRoute>;

export const profileOf = (state: RouteState) => ('profileId' in state ? state.profileId : null);
export const endpointOf = (state: RouteState) => (state.name === 'routed' ? state.endpoint : null);
export const isSameEndpoint = (one: ActiveEndpoint | null, other: ActiveEndpoint | null) =>
  JSON.stringify(one) === JSON.stringify(other);

/** Whichever profile it belongs to. */
export const isSameWay = (one: RouteState, other: RouteState) =>
  one.name === other.name && isSameEndpoint(endpointOf(one), endpointOf(other));

export type ServiceRouteDeps = {
  serviceId: string;
  session: Session;
  onChange: () => void;
  log: Pick<Logger, 'error'>;
};

export function createServiceRoute({ serviceId, session, onChange, log }: ServiceRouteDeps) {
  let state: RouteState = Object.freeze({ name: 'new' });

  function enter(next: RouteState) {
    if (state.name === 'removed') return;
    state = Object.freeze(next);
    onChange();
  }

  async function close(next: ClosedState) {
    enter(next);
    try {
      await session.setProxy(FAIL_CLOSED_PROXY);
      await session.closeConnections();
    } catch (err) {
      log.error('konfigurasi gagal-tertutup tidak bisa dipasang', { id: serviceId, err });
    }
  }

  async function open(next: OpenState, setProxy: () => Promise<void>) {
    try {
      await setProxy();
      // Nothing that was opened or learnt on the way before lives on.
      if (!isSameWay(state, next)) await leaveOldRoute(session);
    } catch (error) {
      await close(next.name === 'routed' ? { name: 'blocked', profileId: next.profileId } : { name: 'new' });
      throw error;
    }
    enter(next);
  }

  return Object.freeze({
    get state() {
      return state;
    },
    get isRemoved() {
      return state.name === 'removed';
    },
    close,
    /** `setProxy` points the session there and makes sure of it. When it fails, the route is closed. */
    open,
    async useSystem() {
      if (state.name !== 'system') await open({ name: 'system' }, () => session.setProxy({ mode: 'system' }));
    },
    /** The port of a tunnel may go to any other program once that has ended. */
    async leaveLocalEndpoint() {
      if (state.name !== 'routed' || !state.endpoint.local) return;
      await close({ name: 'switching', profileId: state.profileId });
    },
    /** For good. What is under way meanwhile may still open the session: close it in its turn. */
    remove: () => enter({ name: 'removed' }),
  });
}
