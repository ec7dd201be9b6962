// The one form of every failure of a route: a code for programs and a text key for people.
import { NETWORK_SETUP_FAILED } from '../../../services/views/hooks/feature-hook';
import type { NetworkTextKey } from './network-texts';

export type NetworkErrorCode = 'unreachable' | 'auth' | 'timeout' | 'dns' | 'tunnel' | 'config' | 'unknown';
export type NetworkError = { readonly code: NetworkErrorCode; readonly key: NetworkTextKey };
/** Whether a proxy did its work. */
export type NetworkVerdict = { readonly ok: true } | { readonly ok: false; readonly error: NetworkError };

export const networkError = (code: NetworkErrorCode, key: NetworkTextKey = `net.${code}`): NetworkError =>
  Object.freeze({ code, key });

export const UNKNOWN = networkError('unknown');

/** Keeps a service from loading. `message` is the text of the key in the user's language. */
export class NetworkSetupError extends Error {
  override readonly name = 'NetworkSetupError';
  readonly code = NETWORK_SETUP_FAILED;
  readonly networkCode: NetworkErrorCode;
  readonly key: NetworkTextKey;

  constructor({ code, key }: NetworkError, message: string) {
    super(message);
    this.networkCode = code;
    this.key = key;
  }
}

/** A profile or its route did not pass a check. */
export class SetupFailure extends Error {
  override readonly name = 'SetupFailure';

  constructor(readonly error: NetworkError) {
    super(error.key);
  }
}

export class EndpointStartError extends Error {
  override readonly name = 'EndpointStartError';

  constructor(readonly error: NetworkError) {
    super(error.key);
  }
}

export type SidecarFailureKind =
  'missing' | 'spawn' | 'version' | 'timeout' | 'protocol' | 'config' | 'listen' | 'handshake' | 'internal' | 'exited';

/** The tunnel program did not come up. The message is for the log. */
export class SidecarStartError extends Error {
  override readonly name = 'SidecarStartError';

  constructor(
    readonly kind: SidecarFailureKind,
    message: string,
  ) {
    super(message);
  }
}
