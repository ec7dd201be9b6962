// Brings the failures of the browser, of sockets and of the tunnel program into one form.
import { isRecord } from '../../../../shared/base/identifiers';
import {
  EndpointStartError,
  type NetworkError,
  networkError,
  SetupFailure,
  type SidecarFailureKind,
  SidecarStartError,
  UNKNOWN,
} from './network-error';

const UNREACHABLE = networkError('unreachable');
const TARGET_UNREACHABLE = networkError('unreachable', 'net.targetUnreachable');
const AUTH = networkError('auth');
const TIMEOUT = networkError('timeout');
const DNS = networkError('dns');

const ENGINE_ERRORS: ReadonlyArray<[name: string, number: number, error: NetworkError]> = [
  ['ERR_TIMED_OUT', -7, TIMEOUT],
  ['ERR_CONNECTION_CLOSED', -100, UNREACHABLE],
  ['ERR_CONNECTION_RESET', -101, UNREACHABLE],
  ['ERR_CONNECTION_REFUSED', -102, UNREACHABLE],
  ['ERR_CONNECTION_ABORTED', -103, UNREACHABLE],
  ['ERR_CONNECTION_FAILED', -104, UNREACHABLE],
  ['ERR_NAME_NOT_RESOLVED', -105, DNS],
  ['ERR_INTERNET_DISCONNECTED', -106, networkError('unreachable', 'net.offline')],
  ['ERR_ADDRESS_INVALID', -108, UNREACHABLE],
  ['ERR_ADDRESS_UNREACHABLE', -109, UNREACHABLE],
  ['ERR_TUNNEL_CONNECTION_FAILED', -111, UNREACHABLE],
  ['ERR_PROXY_AUTH_UNSUPPORTED', -115, AUTH],
  ['ERR_CONNECTION_TIMED_OUT', -118, TIMEOUT],
  ['ERR_SOCKS_CONNECTION_FAILED', -120, UNREACHABLE],
  ['ERR_SOCKS_CONNECTION_HOST_UNREACHABLE', -121, TARGET_UNREACHABLE],
  ['ERR_PROXY_AUTH_REQUESTED', -127, AUTH],
  ['ERR_PROXY_CONNECTION_FAILED', -130, UNREACHABLE],
  ['ERR_MANDATORY_PROXY_CONFIGURATION_FAILED', -131, UNREACHABLE],
  ['ERR_PROXY_CERTIFICATE_INVALID', -136, networkError('unreachable', 'net.proxyCert')],
  ['ERR_NAME_RESOLUTION_FAILED', -137, DNS],
  ['ERR_UNEXPECTED_PROXY_AUTH', -323, AUTH],
  ['ERR_EMPTY_RESPONSE', -324, UNREACHABLE],
  ['ERR_NO_SUPPORTED_PROXIES', -336, UNREACHABLE],
  ['ERR_INVALID_AUTH_CREDENTIALS', -338, AUTH],
  ['ERR_MISSING_AUTH_CREDENTIALS', -341, AUTH],
];

/** Takes the engine's number, or a text that holds its name. */
export function classifyEngineError(failure: number | string): NetworkError {
  const wanted = typeof failure === 'number' ? failure : /\bERR_[A-Z0-9_]+/.exec(failure)?.[0];
  return ENGINE_ERRORS.find(([name, number]) => name === wanted || number === wanted)?.[2] ?? UNKNOWN;
}

const PROXY_LOAD_CODES = [-111, -115, -120, -121, -127, -128, -130, -131, -136, -186, -336, -366];

export const isProxyLoadError = (number: number, description: string) =>
  PROXY_LOAD_CODES.includes(number) || /\bERR_\w*(?:PROXY|TUNNEL|SOCKS)/.test(description);

const SYSTEM_ERRORS: ReadonlyArray<[codes: unknown[], error: NetworkError]> = [
  [['ECONNREFUSED', 'ECONNRESET', 'EHOSTUNREACH', 'ENETUNREACH', 'EPIPE', 'EADDRNOTAVAIL'], UNREACHABLE],
  [['ETIMEDOUT'], TIMEOUT],
  [['ENOTFOUND', 'EAI_AGAIN', 'EAI_FAIL', 'EAI_NONAME'], DNS],
];

export function classifyNodeError(error: unknown): NetworkError {
  const code = isRecord(error) ? error['code'] : null;
  return SYSTEM_ERRORS.find(([codes]) => codes.includes(code))?.[1] ?? UNKNOWN;
}

const SIDECAR_ERRORS: Partial<Record<SidecarFailureKind, NetworkError>> = {
  missing: networkError('tunnel', 'net.tunnelMissing'),
  timeout: networkError('tunnel', 'net.tunnelNotReady'),
  config: networkError('config', 'net.tunnelConfig'),
  handshake: networkError('tunnel', 'net.tunnelHandshake'),
  version: networkError('tunnel', 'net.tunnelVersion'),
};

export const sidecarFailure = (kind: SidecarFailureKind): NetworkError =>
  SIDECAR_ERRORS[kind] ?? networkError('tunnel', 'net.tunnelStart');

/** Of anything that a step of setting up a route may throw. */
export function networkErrorOf(thrown: unknown, otherwise = UNKNOWN): NetworkError {
  if (thrown instanceof SetupFailure || thrown instanceof EndpointStartError) return thrown.error;
  return thrown instanceof SidecarStartError ? sidecarFailure(thrown.kind) : otherwise;
}
