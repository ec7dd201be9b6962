// Gives a service's pages what belongs to its profile: the time zone, the language, and calls that stay on the route.
import { attempt } from '../../../../shared/base/attempt';
import { normalizeAcceptLanguage } from '../../../../shared/services/accept-language';
import type { Logger } from '../../../base/logging/log';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ProfileStore } from '../profiles/profile-store';
import type { ServiceBinding, ServiceBindings } from './service-bindings';
import { profileOf } from './service-route';

export type ViewOverridesDeps = {
  store: Pick<ProfileStore, 'peek'>;
  settings: Pick<SettingsService, 'get'>;
  bindings: Pick<ServiceBindings, 'recordOf'>;
  log: Logger;
};
export type SyncBinding = (binding: ServiceBinding) => void;

export function createViewOverrides({ store, settings, bindings, log }: ViewOverridesDeps): SyncBinding {
  return (binding) => {
    const { instanceId: id, route, views } = binding;
    const profileId = profileOf(route.state);
    const profile = profileId === null ? null : store.peek(profileId);
    const isProtected = profileId !== null && settings.get().privacy.webrtcProtection;
    const ownLanguage = normalizeAcceptLanguage(bindings.recordOf(binding).appearance.acceptLanguage ?? '');
    const language = profile?.acceptLanguage ? (ownLanguage ?? profile.acceptLanguage) : null;
    const warn = (message: string) => (err: unknown) => log.warn(message, { id, err });

    for (const view of [...views.keys()]) {
      attempt(() => view.setTimezone(profile?.timezone ?? null), warn('zona waktu profil gagal dipasang'));
      attempt(() => view.setLanguage(language), warn('bahasa profil gagal dipasang'));
      try {
        view.setWebRtcPolicy(isProtected ? 'disable_non_proxied_udp' : 'default');
      } catch (err) {
        log.warn('kebijakan WebRTC gagal dipasang', { id, err });
        if (isProtected) return binding.stopView('config'); // a call would show the real address
      }
    }
  };
}
