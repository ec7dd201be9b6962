// The calls in the services, as the core has noticed them. The sidebar marks their services.
import { CALL_LIMITS } from '../../../shared/sharing/call-contract';
import type { CallsStatus, CallView } from '../../../shared/sharing/call-status';
import { createCoreResource } from './live-resource';

/** The core names the most urgent first; on the screen they keep the order in which they began. */
const inOrderOfBegin = (status: CallsStatus): CallsStatus => ({
  ...status,
  calls: status.calls.slice(0, CALL_LIMITS.maxCalls).sort((a, b) => a.since - b.since),
});

export const callsResource = createCoreResource('calls:status', 'calls:state', inOrderOfBegin);

const NO_CALLS: readonly CallView[] = Object.freeze([]);
export const useCalls = () =>
  callsResource.use(({ data }) => (data?.available && data.enabled ? data.calls : NO_CALLS));

export const useCallsAvailability = () =>
  callsResource.use(({ status, data }) => {
    if (data) return data.available ? 'ready' : 'unavailable';
    return status === 'error' ? 'error' : 'loading';
  });

/** A call that rings is more urgent than one that goes on. */
export function callStateOf(calls: readonly CallView[], serviceId: string): 'ringing' | 'active' | null {
  const states = calls.filter(({ instanceId }) => instanceId === serviceId).map(({ state }) => state);
  return states.includes('ringing') ? 'ringing' : states.includes('active') ? 'active' : null;
}

/** Drawn again only when this service's state changes. */
export const useCallStateOf = (serviceId: string) =>
  callsResource.use(({ data }) => (data?.enabled ? callStateOf(data.calls, serviceId) : null));
