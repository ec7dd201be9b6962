// How a profile is reached: through its own proxy, or through the tunnel program.
import { createHash } from 'node:crypto';
import { networkError, SetupFailure } from '../errors/network-error';
import type { ProfileFields } from '../profiles/profile-input';
import type { ProxyAddress } from '../profiles/proxy-config';
import type { ProfileSecrets } from '../profiles/secret-vault';
import type { LocalProxy, ProxyAuth } from './local-proxy';

/**
 * The whole of it goes into the fingerprint, so a new field here also makes its changes replace
 * running endpoints.
 */
export type EndpointSpec = { readonly bypass: readonly string[] } & (
  | { readonly kind: 'direct'; readonly proxy: ProxyAddress; readonly auth: ProxyAuth | null }
  | { readonly kind: 'sidecar'; readonly config: string }
);

/** What a storage session is pointed at. */
export type ActiveEndpoint = {
  readonly proxy: ProxyAddress;
  readonly auth: ProxyAuth | null;
  /** A tunnel program of our own. */
  readonly local: boolean;
  readonly bypass: readonly string[];
};

/** Throws a `SetupFailure`. */
export function specFrom(
  { type, host, port, username, bypass: rules }: Pick<ProfileFields, 'type' | 'host' | 'port' | 'username' | 'bypass'>,
  { password, wireguardConfig }: ProfileSecrets,
  hasPassword: boolean,
  tunnelAvailable: boolean,
): EndpointSpec {
  const bypass = [...rules];
  if (type === 'wireguard') {
    // Null and empty text are both refused, and before the program is looked for: with both
    // missing, the configuration is what gets reported.
    if (!wireguardConfig) throw new SetupFailure(networkError('config', 'net.wireguardMissing'));
    if (!tunnelAvailable) throw new SetupFailure(networkError('tunnel', 'net.tunnelMissing'));
    return { kind: 'sidecar', config: wireguardConfig, bypass };
  }
  if (!host || !port) throw new SetupFailure(networkError('config'));
  // A password is known to exist but could not be read. Failing here keeps the proxy from being
  // tried with an empty one.
  if (hasPassword && password === null) throw new SetupFailure(networkError('config', 'net.secretsUnreadable'));
  // Without a user name there is no login, even if a password is stored; a user name without a
  // password gets an empty one.
  const auth = username ? { username, password: password ?? '' } : null;
  return { kind: 'direct', proxy: { scheme: type, host, port }, auth, bypass };
}

/**
 * Covers the password or tunnel configuration as well as the address. The order of keys and of
 * bypass rules counts, so specs should be built in one place, as `specFrom` does.
 */
export const fingerprintOf = (spec: EndpointSpec) => createHash('sha256').update(JSON.stringify(spec)).digest('hex');

export const localEndpoint = (
  { host, port, username, password }: LocalProxy,
  bypass: readonly string[] = [],
): ActiveEndpoint => ({ proxy: { scheme: 'http', host, port }, auth: { username, password }, local: true, bypass });
