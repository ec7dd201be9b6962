// Brings a profile's input into the two files: the record into the store, its secrets into the vault.
import { randomBytes } from 'node:crypto';
import { attempt } from '../../../../shared/base/attempt';
import { MAX_PROFILES, type NetworkProfile, type ProfileInput } from '../../../../shared/privacy/network-profile';
import { type NormalizedProfile, normalizeProfileInput, type ProfileFields, type SecretChange } from './profile-input';
import type { ProfileStore } from './profile-store';
import { ProfileValidationError } from './profile-validation-error';
import { type ProfileSecrets, type SecretVault, SecretVaultError } from './secret-vault';
import { parseWireguardConfig } from './wireguard-config';
import type { WireguardImports } from './wireguard-imports';

export type ProfileWriterDeps = {
  store: ProfileStore;
  vault: SecretVault;
  imports: WireguardImports;
  now: () => number;
};
export type ProfileWriter = ReturnType<typeof createProfileWriter>;
export type ProfileDraft = { readonly fields: ProfileFields; readonly secrets: ProfileSecrets };

export const NO_SECRETS: ProfileSecrets = Object.freeze({ password: null, wireguardConfig: null });

const routeOf = ({ name: _, createdAt: __, updatedAt: ___, ...rest }: NetworkProfile) => JSON.stringify(rest);

/** A secret that is given counts, also the same one again; a null for one that never was there does not. */
const isNetworkAffecting = (before: NetworkProfile, after: NetworkProfile, secrets: SecretChange) =>
  routeOf(before) !== routeOf(after) || Object.values(secrets).some((secret) => typeof secret === 'string');

/** Nothing here waits, so two changes cannot both pass one check. It refuses with the errors that `refusalOf` knows. */
export function createProfileWriter({ store, vault, imports, now }: ProfileWriterDeps) {
  const storedSecrets = (id: string) =>
    attempt(
      () => vault.get(id),
      () => NO_SECRETS,
    );

  const normalize = (input: ProfileInput, current: NetworkProfile | null): NormalizedProfile =>
    normalizeProfileInput(
      imports.resolve(input),
      current && { ...current, readPassword: () => storedSecrets(current.id).password },
    );

  function freshId() {
    for (let tries = 0; tries < 100; tries++) {
      const id = `net-${randomBytes(3).toString('hex')}`;
      if (!store.peek(id)) return id;
    }
    throw new Error('gagal membuat id profil yang unik');
  }

  function save(profile: NetworkProfile, secrets: SecretChange, input: ProfileInput): NetworkProfile {
    try {
      vault.set(profile.id, secrets);
    } catch (error) {
      throw error instanceof SecretVaultError ? error : new SecretVaultError('unreadable');
    }
    store.put(profile);
    imports.useUp(input);
    return store.get(profile.id)!;
  }

  return Object.freeze({
    /** What would be saved. Secrets that it leaves out are those of the profile that it is an edited form of. */
    draft(input: ProfileInput, base: NetworkProfile | null): ProfileDraft {
      const { fields, secrets } = normalize(input, base);
      const stored = base ? storedSecrets(base.id) : NO_SECRETS;
      const { password = base?.hasPassword ? stored.password : null, wireguardConfig = stored.wireguardConfig } =
        secrets;
      return { fields, secrets: { password, wireguardConfig } };
    },

    create(input: ProfileInput, knownId?: string): NetworkProfile {
      if (store.list().length >= MAX_PROFILES)
        throw new ProfileValidationError('val.maxProfiles', { max: MAX_PROFILES });
      const { fields, secrets, wireguardSummary } = normalize(input, null);
      const isTunnel = fields.type === 'wireguard';

      // The vault may have outlived the list of profiles.
      const left = knownId ? storedSecrets(knownId) : NO_SECRETS;
      const leftPassword = !isTunnel && input.password === undefined ? left.password : null;
      const leftConfig = isTunnel && input.wireguardConfig === undefined ? left.wireguardConfig : null;
      const password = secrets.password ?? leftPassword;
      const config = secrets.wireguardConfig ?? leftConfig;
      if (password !== null && fields.username === null) throw new ProfileValidationError('val.passwordWithoutUser');
      const parsed = config === null ? null : parseWireguardConfig(config);

      const time = new Date(now()).toISOString();
      const profile = {
        id: knownId ?? freshId(),
        ...fields,
        hasPassword: password !== null,
        hasWireguardConfig: config !== null,
        wireguard: wireguardSummary ?? (parsed?.ok ? parsed.summary : null),
        createdAt: time,
        updatedAt: time,
      };
      return save(profile, { password: password ?? undefined, wireguardConfig: config ?? undefined }, input);
    },

    update(current: NetworkProfile, input: ProfileInput) {
      const { fields, secrets, wireguardSummary } = normalize(input, current);
      const isTunnel = fields.type === 'wireguard';
      const has = (secret: string | null | undefined, had: boolean) => (secret === undefined ? had : secret !== null);
      const next = {
        ...current,
        ...fields,
        hasPassword: !isTunnel && has(secrets.password, current.hasPassword),
        hasWireguardConfig: isTunnel && has(secrets.wireguardConfig, current.hasWireguardConfig),
        wireguard: isTunnel ? (wireguardSummary ?? current.wireguard) : null,
        updatedAt: new Date(now()).toISOString(),
      };
      const profile = save(next, secrets, input);
      return { profile, isRouteNew: isNetworkAffecting(current, profile, secrets) };
    },
  });
}
