// The one check that every new or changed profile passes, wherever it comes from.
import {
  NETWORK_PROFILE_TYPES,
  type NetworkProfile,
  type ProfileInput,
  type ProxyScheme,
  type WireguardSummary,
} from '../../../../shared/privacy/network-profile';
import { normalizeAcceptLanguage } from '../../../../shared/services/accept-language';
import { validPort } from './address-forms';
import { normalizeBypassRules } from './bypass-rules';
import {
  checkPassword,
  checkUsername,
  normalizeProfileName,
  normalizeProxyHost,
  normalizeTimezone,
} from './profile-fields';
import { ProfileValidationError } from './profile-validation-error';
import { parseWireguardConfig } from './wireguard-config';

export type ProfileFields = Pick<
  NetworkProfile,
  'name' | 'type' | 'host' | 'port' | 'username' | 'bypass' | 'timezone' | 'acceptLanguage'
>;
export type ProfileCurrent = ProfileFields &
  Pick<NetworkProfile, 'hasPassword' | 'hasWireguardConfig'> & {
    /** Asked only when the password is kept while the type becomes SOCKS5, which cannot carry a long one. */
    readonly readPassword?: () => string | null;
  };

/** A text is stored, null is deleted, and what is absent stays as it is. */
export type SecretChange = { readonly password?: string | null; readonly wireguardConfig?: string | null };

export type NormalizedProfile = {
  readonly fields: ProfileFields;
  readonly secrets: SecretChange;
  /** Of a configuration that came with the input. */
  readonly wireguardSummary: WireguardSummary | null;
};
type Route = Omit<NormalizedProfile, 'fields'> & Pick<ProfileFields, 'host' | 'port' | 'username'>;

function refuse(key: ProfileValidationError['key']): never {
  throw new ProfileValidationError(key);
}

/** Throws a `ProfileValidationError` for the first thing that is wrong. Values that are kept are not checked again. */
export function normalizeProfileInput(input: ProfileInput, current: ProfileCurrent | null = null): NormalizedProfile {
  const { type } = input;
  const name = normalizeProfileName(input.name ?? '') ?? refuse('val.name');
  if (!NETWORK_PROFILE_TYPES.includes(type)) refuse('val.invalid');
  const bypass = input.bypass ? normalizeBypassRules(input.bypass) : [...(current?.bypass ?? [])];

  function optional(field: 'timezone' | 'acceptLanguage', normalize: (text: string) => string | null) {
    const given = input[field];
    if (given === undefined) return current?.[field] ?? null;
    return given?.trim() ? (normalize(given) ?? refuse(`val.${field}`)) : null;
  }
  const timezone = optional('timezone', normalizeTimezone);
  const acceptLanguage = optional('acceptLanguage', normalizeAcceptLanguage);

  const { host, port, username, secrets, wireguardSummary } =
    type === 'wireguard' ? tunnelRoute(input, current) : proxyRoute(input, type, current);
  return { fields: { name, type, host, port, username, bypass, timezone, acceptLanguage }, secrets, wireguardSummary };
}

function tunnelRoute({ wireguardConfig }: ProfileInput, current: ProfileCurrent | null): Route {
  const wasTunnel = current?.type === 'wireguard';
  const parsed = wireguardConfig?.trim() ? parseWireguardConfig(wireguardConfig) : null;
  if (parsed && !parsed.ok) throw new ProfileValidationError('val.invalid', {}, parsed.issue);
  if (wireguardConfig === null && wasTunnel && current.hasWireguardConfig) refuse('val.wireguardRequired');
  const secrets = {
    ...(!wasTunnel && current?.hasPassword && { password: null }),
    ...(parsed && { wireguardConfig: parsed.canonical }),
  };
  return { host: null, port: null, username: null, secrets, wireguardSummary: parsed?.summary ?? null };
}

function proxyRoute(input: ProfileInput, type: ProxyScheme, current: ProfileCurrent | null): Route {
  const wasTunnel = current?.type === 'wireguard';
  const kept = wasTunnel ? null : current;
  const { host: givenHost = kept?.host, port = kept?.port, username: givenUser = kept?.username } = input;

  if (!givenHost?.trim()) refuse('val.hostRequired');
  const host = normalizeProxyHost(givenHost) ?? refuse('val.host');
  if (port === null || port === undefined) refuse('val.portRequired');
  if (!validPort(port)) refuse('val.port');
  const username = checkUsername(givenUser || null, type);

  const isPasswordKept = input.password === undefined && kept !== null;
  const password = input.password ? checkPassword(input.password, type) : null;
  const hasOldPassword = isPasswordKept && kept.hasPassword;
  if (hasOldPassword && type === 'socks5' && kept.type !== type) checkPassword(kept.readPassword?.() ?? '', type);
  if ((password !== null || hasOldPassword) && username === null) refuse('val.passwordWithoutUser');

  const secrets = { ...(!isPasswordKept && { password }), ...(wasTunnel && { wireguardConfig: null }) };
  return { host, port, username, secrets, wireguardSummary: null };
}
