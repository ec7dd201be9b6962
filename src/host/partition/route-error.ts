// Why a connection could not be made, in the browser engine's own numbers and names.
import { networkInterfaces } from 'node:os';

/**
 * Turns whatever a failed connection threw into a RouteError that carries an engine error name and
 * its number. Callers either throw one directly with a name they chose, or pass a caught value to
 * toRouteError, which reads its system code, looks up the name and checks whether the computer has
 * a network at all. The table of numbers also defines the permitted names, so a name without a
 * number does not compile.
 */
const ENGINE_ERRORS = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_NETWORK_CHANGED: -21,
  ERR_CONNECTION_CLOSED: -100,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_CONNECTION_FAILED: -104,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_SSL_PROTOCOL_ERROR: -107,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_TUNNEL_CONNECTION_FAILED: -111,
  ERR_PROXY_AUTH_UNSUPPORTED: -115,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_SOCKS_CONNECTION_FAILED: -120,
  ERR_SOCKS_CONNECTION_HOST_UNREACHABLE: -121,
  ERR_PROXY_AUTH_REQUESTED: -127,
  ERR_PROXY_CONNECTION_FAILED: -130,
  ERR_MANDATORY_PROXY_CONFIGURATION_FAILED: -131,
  ERR_PROXY_CERTIFICATE_INVALID: -136,
  ERR_NETWORK_ACCESS_DENIED: -138,
  ERR_CERT_COMMON_NAME_INVALID: -200,
  ERR_CERT_DATE_INVALID: -201,
  ERR_CERT_AUTHORITY_INVALID: -202,
  ERR_UNKNOWN_URL_SCHEME: -302,
  ERR_TOO_MANY_REDIRECTS: -310,
  ERR_UNSAFE_REDIRECT: -311,
  ERR_UNEXPECTED_PROXY_AUTH: -323,
  ERR_EMPTY_RESPONSE: -324,
  ERR_PAC_SCRIPT_FAILED: -327,
} as const;
export type EngineErrorName = keyof typeof ENGINE_ERRORS;

export class RouteError extends Error {
  readonly code: number;
  readonly engineName: EngineErrorName;

  constructor(engineName: EngineErrorName, cause?: unknown) {
    super(`net::${engineName}`, { cause });
    this.name = 'RouteError';
    this.engineName = engineName;
    this.code = ENGINE_ERRORS[engineName];
  }
}

/**
 * Several codes may share one name. Codes absent here get a fallback in toRouteError.
 */
const BY_SYSTEM_CODE: Record<string, EngineErrorName> = {
  ENOTFOUND: 'ERR_NAME_NOT_RESOLVED',
  EAI_AGAIN: 'ERR_NAME_NOT_RESOLVED',
  ECONNREFUSED: 'ERR_CONNECTION_REFUSED',
  ECONNRESET: 'ERR_CONNECTION_RESET',
  EPIPE: 'ERR_CONNECTION_RESET',
  ETIMEDOUT: 'ERR_CONNECTION_TIMED_OUT',
  EHOSTUNREACH: 'ERR_ADDRESS_UNREACHABLE',
  ENETUNREACH: 'ERR_ADDRESS_UNREACHABLE',
  EADDRNOTAVAIL: 'ERR_ADDRESS_UNREACHABLE',
  ERR_TLS_CERT_ALTNAME_INVALID: 'ERR_CERT_COMMON_NAME_INVALID',
  CERT_HAS_EXPIRED: 'ERR_CERT_DATE_INVALID',
  CERT_NOT_YET_VALID: 'ERR_CERT_DATE_INVALID',
  DEPTH_ZERO_SELF_SIGNED_CERT: 'ERR_CERT_AUTHORITY_INVALID',
  SELF_SIGNED_CERT_IN_CHAIN: 'ERR_CERT_AUTHORITY_INVALID',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'ERR_CERT_AUTHORITY_INVALID',
  UNABLE_TO_GET_ISSUER_CERT: 'ERR_CERT_AUTHORITY_INVALID',
  UNABLE_TO_GET_ISSUER_CERT_LOCALLY: 'ERR_CERT_AUTHORITY_INVALID',
};

export function toRouteError(error: unknown): RouteError {
  // Keeps the name chosen where the failure arose; wrapping again would find no system code and
  // blur it to ERR_CONNECTION_FAILED.
  if (error instanceof RouteError) return error;
  const code = systemCode(error);
  const name =
    BY_SYSTEM_CODE[code] ?? (code.startsWith('ERR_SSL') ? 'ERR_SSL_PROTOCOL_ERROR' : 'ERR_CONNECTION_FAILED');
  // Without a network, ENOTFOUND becomes ERR_INTERNET_DISCONNECTED (-106) instead of -105. Other
  // failures, such as a refused connection, keep their name.
  const isOffline = (name === 'ERR_NAME_NOT_RESOLVED' || name === 'ERR_ADDRESS_UNREACHABLE') && !hasNetwork();
  return new RouteError(isOffline ? 'ERR_INTERNET_DISCONNECTED' : name, error);
}

/**
 * Goes by prefix, so ERR_PROXY_CERTIFICATE_INVALID and ERR_SSL_PROTOCOL_ERROR do not count.
 */
export const isCertificateError = (error: RouteError) => error.engineName.startsWith('ERR_CERT_');

function systemCode(error: unknown): string {
  // A name with several addresses fails with one error for each; the first speaks for all.
  const single = error instanceof AggregateError ? error.errors[0] : error;
  // Anything may be thrown, even null, and an AggregateError may be empty; both give '', which
  // matches no entry and ends as ERR_CONNECTION_FAILED. A numeric code becomes text.
  return String((single as { code?: unknown } | null)?.code ?? '');
}

/**
 * True as soon as one interface has an address beyond loopback, which does not prove that the
 * internet is reachable.
 */
function hasNetwork(): boolean {
  return Object.values(networkInterfaces()).some((addresses) => addresses?.some((address) => !address.internal));
}
