// What really stands between a service and the network, after the defaults of the settings.

import type { Settings } from '../../../shared/app/settings';
import type { NetworkProfile } from '../../../shared/privacy/network-profile';
import type { ServiceInstance } from '../../../shared/services/service';
import { effectiveNetworkProfileId } from '../../../shared/services/service-options';

export function effectiveNetworkProfile(
  service: Pick<ServiceInstance, 'networkProfileId'>,
  settings: Pick<Settings, 'network'>,
  profiles: readonly NetworkProfile[],
): NetworkProfile | null {
  const profileId = effectiveNetworkProfileId(service, settings);
  // An id that matches no profile gives null, just as having no profile does, so callers cannot
  // tell the two apart.
  return profiles.find(({ id }) => id === profileId) ?? null;
}

/**
 * Null passes straight through; every type other than wireguard counts as a proxy.
 */
export const networkProfileKind = (profile: Pick<NetworkProfile, 'type'> | null): 'vpn' | 'proxy' | null =>
  profile && (profile.type === 'wireguard' ? 'vpn' : 'proxy');

/**
 * The service's own choice wins: the setting counts only for "default" or a missing value, so
 * "off" stays off even when `privacy.adblock` is true.
 */
export const isAdblockOn = ({ adblock }: Pick<ServiceInstance, 'adblock'>, { privacy }: Pick<Settings, 'privacy'>) =>
  adblock === 'on' || ((adblock ?? 'default') === 'default' && privacy.adblock);
