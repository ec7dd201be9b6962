// All that can be done to the list of profiles, by the user, by sync or by a transfer.
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { type NetworkProfile, PROFILE_ID_PATTERN, type ProfileInput } from '../../../../shared/privacy/network-profile';
import type { Logger } from '../../../base/logging/log';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { ProfileStore } from './profile-store';
import { ProfileValidationError } from './profile-validation-error';
import type { ProfileWriter } from './profile-writer';
import type { ProfileSecrets, SecretVault } from './secret-vault';

export type ProfileChange = 'created' | 'renamed' | 'rerouted' | 'removed';
export type ProfileOperationsDeps = {
  store: ProfileStore;
  vault: Pick<SecretVault, 'get' | 'remove'>;
  writer: ProfileWriter;
  settings: Pick<SettingsService, 'get' | 'update'>;
  registry: Pick<ServiceRegistry, 'list' | 'update'>;
  /** Runs a step, and puts its refusal into the user's words. */
  checked: <Result>(step: () => Result) => Result;
  /** The files hold the change. Settles when the services have followed it. */
  onSaved: (profileId: string, change: ProfileChange) => Promise<void>;
  log: Logger;
};

export function createProfileOperations(deps: ProfileOperationsDeps) {
  const { store, vault, writer, settings, registry, checked, onSaved, log } = deps;

  const refuse = (key: ProfileValidationError['key']): never =>
    checked(() => {
      throw new ProfileValidationError(key);
    });
  const existing = (id: string) => store.get(id) ?? refuse('val.notFound');
  const isDefault = (id: string) => settings.get().network.defaultProfileId === id;
  const namedBy = (id: string) => registry.list().filter(({ networkProfileId }) => networkProfileId === id);

  async function create(input: ProfileInput, id?: string): Promise<NetworkProfile> {
    const profile = checked(() => writer.create(input, id));
    await onSaved(profile.id, 'created');
    return profile;
  }

  async function update(id: string, input: ProfileInput): Promise<NetworkProfile> {
    const { profile, isRouteNew } = checked(() => writer.update(existing(id), input));
    await onSaved(id, isRouteNew ? 'rerouted' : 'renamed');
    return profile;
  }

  function reassign(id: string, target: string | null) {
    if (target !== null && (target === id || !store.peek(target))) refuse('val.reassignTarget');
    if (isDefault(id)) settings.update({ network: { defaultProfileId: target } });
    for (const service of namedBy(id)) registry.update(service.id, { networkProfileId: target });
  }

  return Object.freeze({
    existing,
    create: (input: ProfileInput) => create(input),
    update: (id: string, input: ProfileInput) => update(id, input),

    /** Makes a profile under the id that services already know it by. */
    async restore(id: string, input: ProfileInput): Promise<NetworkProfile> {
      if (!PROFILE_ID_PATTERN.test(id) || store.peek(id)) refuse('val.invalid');
      return create(input, id);
    },

    /** Without options its services go on naming it, and stay blocked. */
    async remove(id: string, options?: { reassignTo: string | null }): Promise<void> {
      if (!store.peek(id)) return;
      if (options) reassign(id, options.reassignTo);
      store.remove(id);
      attempt(
        () => vault.remove(id),
        (error) =>
          log.warn('rahasia profil yang dihapus belum bisa dibersihkan', { profileId: id, err: errName(error) }),
      );
      const left = { profileId: id, services: namedBy(id).length, isDefault: isDefault(id) };
      if (left.services > 0 || left.isDefault) {
        log.warn('profil jaringan dihapus; pemakainya diblokir sampai dipilih profil lain', left);
      }
      await onSaved(id, 'removed');
    },

    /** Only those that the record says it has. Null: no such profile, or the vault cannot be read. */
    async exportSecrets(id: string): Promise<ProfileSecrets | null> {
      const profile = store.peek(id);
      const secrets = attempt(
        () => vault.get(id),
        () => null,
      );
      if (!profile || !secrets) return null;
      return {
        password: profile.hasPassword ? secrets.password : null,
        wireguardConfig: profile.hasWireguardConfig ? secrets.wireguardConfig : null,
      };
    },
  });
}
