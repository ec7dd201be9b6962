// The states of services as the home screen tells them: one that waits for a broken network profile is not loading.
import type { ServiceRuntimeState, ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { effectiveNetworkProfileId } from '../../../shared/services/service-options';
import type { AppState } from '../../state/store/app-state';

type NetworkFacts = Pick<AppState, 'settings' | 'networkStatuses'>;

export function displayServiceState(
  service: ServiceInstance,
  state: ServiceRuntimeState,
  { settings, networkStatuses }: NetworkFacts,
): ServiceRuntimeState {
  if (!service.enabled || state.status !== 'loading') return state;
  const profileId = effectiveNetworkProfileId(service, settings);
  if (profileId === null || networkStatuses[profileId]?.state !== 'error') return state;
  const error = { code: 'NETWORK_SETUP_FAILED', message: '', kind: 'proxy', retryAt: null, retrying: true } as const;
  return { ...state, status: 'error', error };
}

export const displayServiceStates = (
  services: readonly ServiceInstance[],
  facts: NetworkFacts & Pick<AppState, 'states'>,
): ServiceRuntimeStates =>
  Object.fromEntries(
    services.flatMap((service) => {
      const state = facts.states[service.id];
      return state ? [[service.id, displayServiceState(service, state, facts)]] : [];
    }),
  );
