// The route that one connection test takes: the endpoint that services use too, or one of its own for a draft.
import type { EndpointStarters } from '../endpoints/endpoint';
import type { EndpointManager } from '../endpoints/endpoint-manager';
import { type ActiveEndpoint, type EndpointSpec, localEndpoint } from '../endpoints/endpoint-spec';
import { sidecarFailure } from '../errors/classify-errors';
import type { NetworkError } from '../errors/network-error';

export type TestRoute = {
  readonly endpoint: ActiveEndpoint;
  /** What the tunnel knows of a failure further on. */
  upstreamError(): NetworkError | null;
  stop(): unknown;
};

export async function borrowEndpoint(
  endpoints: Pick<EndpointManager, 'acquire' | 'release' | 'info'>,
  profileId: string,
  holder: string,
  spec: EndpointSpec,
): Promise<TestRoute> {
  return {
    endpoint: await endpoints.acquire(profileId, holder, () => spec),
    upstreamError: () => endpoints.info(profileId).error,
    stop: () => endpoints.release(profileId, holder),
  };
}

export async function startTemporary(starters: EndpointStarters, spec: EndpointSpec): Promise<TestRoute> {
  if (spec.kind === 'direct') {
    const endpoint = { proxy: spec.proxy, auth: spec.auth, local: false, bypass: [] };
    return { endpoint, upstreamError: () => null, stop() {} };
  }
  const tunnel = await starters.sidecar(spec.config);
  const upstreamError = () => (tunnel.status().lastError === 'handshake' ? sidecarFailure('handshake') : null);
  return { endpoint: localEndpoint(tunnel), upstreamError, stop: () => tunnel.stop() };
}
