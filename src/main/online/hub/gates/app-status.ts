// The answer to the dashboard's question of how the application is doing.
import type { NetworkProfile, NetworkProfileStatuses } from '../../../../shared/privacy/network-profile';
import type { ServiceRuntimeState } from '../../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../../shared/services/service';

export const APP_STATUS_MAX_SERVICES = 100;

type Service = Pick<ServiceInstance, 'id' | 'enabled' | 'networkProfileId'>;
export type AppStatusFacts = {
  appInfo: { version: string; platform: string };
  uptimeS: number;
  locked: boolean;
  paused: boolean;
  services: readonly Service[];
  stateOf(id: string): Pick<ServiceRuntimeState, 'status' | 'error'> | null | undefined;
  defaultProfileId: string | null;
  profiles: readonly Pick<NetworkProfile, 'id' | 'type'>[];
  statuses: NetworkProfileStatuses;
};

export function serviceNetwork(service: Service, { defaultProfileId, profiles, statuses, stateOf }: AppStatusFacts) {
  const wanted = service.networkProfileId ?? defaultProfileId;
  if (!wanted) return 'direct';
  const profile = profiles.find(({ id }) => id === wanted);
  if (!profile || statuses[wanted]?.state === 'error' || stateOf(service.id)?.error?.kind === 'proxy') return 'error';
  return profile.type === 'wireguard' ? 'vpn' : 'proxy';
}

export function buildAppStatus(facts: AppStatusFacts) {
  const { version, platform } = facts.appInfo;
  return {
    version: (version || '0.0.0').slice(0, 32),
    platform: platform === 'win32' || platform === 'darwin' ? platform : 'linux',
    uptime_s: Math.max(0, Math.floor(facts.uptimeS)),
    locked: facts.locked,
    ai_paused: facts.paused,
    web_control: true, // or the question would have been refused
    services: facts.services.slice(0, APP_STATUS_MAX_SERVICES).map((service) => ({
      account: service.id,
      status: (service.enabled && facts.stateOf(service.id)?.status) || 'idle',
      network: serviceNetwork(service, facts),
    })),
  };
}
