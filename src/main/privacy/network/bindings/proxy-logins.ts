// Answers the proxies that ask for a login, from what the services' sessions are pointed at.
import type { EndpointManager } from '../endpoints/endpoint-manager';
import type { ProxyAuth } from '../endpoints/local-proxy';
import { decideProxyLogin, type ProxyLoginContext, type ProxyLoginRequest } from '../endpoints/proxy-login';
import { networkError } from '../errors/network-error';
import type { ProfileStatuses } from '../health/profile-statuses';
import type { ServiceBindings } from './service-bindings';
import { endpointOf, profileOf } from './service-route';

export type ProxyLoginsDeps = {
  bindings: Pick<ServiceBindings, 'all' | 'ofSession'>;
  endpoints: Pick<EndpointManager, 'findLocal'>;
  statuses: Pick<ProfileStatuses, 'fail'>;
  /** The profile's proxy takes its login no more. */
  onRefused: (profileId: string) => void;
};

export function createProxyLogins({ bindings, endpoints, statuses, onRefused }: ProxyLoginsDeps) {
  const remoteLogins = (host: string, port: number) =>
    bindings
      .all()
      .flatMap(({ route }) => endpointOf(route.state) ?? [])
      .filter(({ local, proxy }) => !local && proxy.host === host && proxy.port === port)
      .map(({ auth }) => auth);

  const context: ProxyLoginContext = {
    appliedFor(session) {
      const binding = bindings.ofSession(session);
      const active = binding && endpointOf(binding.route.state);
      return active ? { ...active.proxy, auth: active.auth } : null;
    },
    localByPort: (port) => endpoints.findLocal(port)?.auth ?? null,
    upstreamCandidates: remoteLogins,
  };

  return (request: ProxyLoginRequest): ProxyAuth | null => {
    const { answer, rejected } = decideProxyLogin(request, context);
    if (!rejected) return answer;
    const binding = request.session && bindings.ofSession(request.session);
    const profileId = (binding && profileOf(binding.route.state)) ?? endpoints.findLocal(request.port)?.profileId;
    if (profileId) {
      statuses.fail(profileId, networkError('auth'));
      onRefused(profileId);
    }
    return answer;
  };
}
