// What really stands between a service and the network, after the defaults of the settings.

import type { Settings } from '../../../shared/app/settings';
import type { NetworkProfile } from '../../../shared/privacy/network-profile';
import type { ServiceInstance } from '../../../shared/services/service';

type UsesProfile = Pick<ServiceInstance, 'networkProfileId'>;
type NetworkSettings = Pick<Settings, 'network'>;

/** Null for the system's own network. */
export const effectiveNetworkProfileId = (service: UsesProfile, { network }: NetworkSettings): string | null =>
  service.networkProfileId ?? network.defaultProfileId ?? null;

export function effectiveNetworkProfile(
  service: UsesProfile,
  settings: NetworkSettings,
  profiles: readonly NetworkProfile[],
): NetworkProfile | null {
  const profileId = effectiveNetworkProfileId(service, settings);
  return profiles.find(({ id }) => id === profileId) ?? null;
}

export const networkProfileKind = (profile: Pick<NetworkProfile, 'type'> | null): 'vpn' | 'proxy' | null =>
  profile && (profile.type === 'wireguard' ? 'vpn' : 'proxy');

export const isAdblockOn = ({ adblock }: Pick<ServiceInstance, 'adblock'>, { privacy }: Pick<Settings, 'privacy'>) =>
  adblock === 'on' || ((adblock ?? 'default') === 'default' && privacy.adblock);
