// What is said while a service loads. One that waits for its network profile names the profile instead.
import type { ServiceInstance } from '../../../shared/services/service';
import { effectiveNetworkProfile } from '../../logic/model/service-network';
import type { AppState } from '../../state/store/app-state';
import type { Dictionary } from '../../texts/id/dictionary';
import type { Translator } from '../../texts/translator';

const SAYS_VPN_OR_PROXY = /\b(?:vpn|proxy)\b/i;

type Facts = Pick<AppState, 'settings' | 'networkProfiles' | 'networkStatuses'>;

export function resolveLoadingText(
  { t }: Translator<Dictionary>,
  service: Pick<ServiceInstance, 'name' | 'networkProfileId'>,
  { settings, networkProfiles, networkStatuses }: Facts,
): { text: string; isWaitingForNetwork: boolean } {
  const profile = effectiveNetworkProfile(service, settings, networkProfiles);
  if (!profile || networkStatuses[profile.id]?.state !== 'error') {
    return { text: t('content.loading', { name: service.name }), isWaitingForNetwork: false };
  }
  const { name, type } = profile;
  const key = SAYS_VPN_OR_PROXY.test(name)
    ? 'content.proxy.connectingProfile'
    : type === 'wireguard'
      ? 'content.proxy.connectingVpn'
      : 'content.proxy.connectingProxy';
  return { text: t(key, { name }), isWaitingForNetwork: true };
}
