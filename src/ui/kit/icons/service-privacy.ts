// How a service reaches the network and whether its pages are filtered.
import { useShallow } from 'zustand/react/shallow';
import type { ServiceInstance } from '../../../shared/services/service';
import { effectiveNetworkProfile, isAdblockOn, networkProfileKind } from '../../logic/model/service-network';
import type { AppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';

export type ServicePrivacy = {
  kind: 'vpn' | 'proxy' | null;
  profileId: string | null;
  profileName: string | null;
  profileError: boolean;
  /** The service names the profile itself, rather than following the settings. */
  ownProfile: boolean;
  adblock: boolean;
  /** Switched on for this service in particular. */
  adblockOwn: boolean;
  blocked: number;
};

type Facts = Pick<AppState, 'settings' | 'catalog' | 'networkProfiles' | 'networkStatuses' | 'privacyStats'>;

export function resolveServicePrivacy(
  service: Pick<ServiceInstance, 'id' | 'type' | 'networkProfileId' | 'adblock'>,
  { settings, catalog, networkProfiles, networkStatuses, privacyStats }: Facts,
): ServicePrivacy {
  const profile = effectiveNetworkProfile(service, settings, networkProfiles);
  // The general switch leaves alone the services in which people manage ads.
  const isSpared = service.adblock !== 'on' && catalog.some(({ id, adTool }) => adTool && id === service.type);
  return {
    kind: networkProfileKind(profile),
    profileId: profile?.id ?? null,
    profileName: profile?.name ?? null,
    profileError: profile !== null && networkStatuses[profile.id]?.state === 'error',
    ownProfile: profile !== null && service.networkProfileId === profile.id,
    adblock: isAdblockOn(service, settings) && !isSpared,
    adblockOwn: service.adblock === 'on',
    blocked: privacyStats?.blockedByService[service.id] ?? 0,
  };
}

/** Without the count, which changes all the time, whoever shows the rest is not drawn again for it. */
export const useServicePrivacy = (service: ServiceInstance, hasCount = true): ServicePrivacy =>
  useAppStore(
    useShallow((state) => resolveServicePrivacy(service, hasCount ? state : { ...state, privacyStats: null })),
  );
