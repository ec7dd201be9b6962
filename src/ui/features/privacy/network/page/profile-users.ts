// The services that go through a profile: by their own choice, or because it is the default.
import { effectiveNetworkProfileId } from '../../../../../shared/services/service-options';
import { useAppStore } from '../../../../state/store/app-store';

export function useProfileUsers(profileId: string) {
  const services = useAppStore((state) => state.services);
  const network = useAppStore(({ settings }) => settings.network);
  const users = services.filter((service) => effectiveNetworkProfileId(service, { network }) === profileId);
  return { users, isDefault: network.defaultProfileId === profileId };
}
