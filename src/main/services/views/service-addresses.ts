// Where a service lives: its start address and the hosts that count as its own.
import type { ServiceInstance } from '../../../shared/services/service';
import {
  allowedHostsFor,
  instanceRequiresHttps,
  offHostOf,
  pageOnServiceHost,
  serviceHostsSiteWide,
} from '../../base/addresses/address-policy';
import { livingView, type Stage } from './stage';
import type { ViewsDeps } from './views-deps';

export type ServiceAddresses = ReturnType<typeof createServiceAddresses>;
export type ServiceAddressesDeps = {
  application: Pick<ViewsDeps, 'registry' | 'getDefinition' | 'overrides'>;
  stage: Pick<Stage, 'views'>;
};

export function createServiceAddresses({ application, stage }: ServiceAddressesDeps) {
  const { registry, getDefinition, overrides } = application;
  const effectiveUrl = (service: ServiceInstance) => overrides.serviceUrls.get(service.type) ?? service.url;

  function effectiveAllowedHosts(service: ServiceInstance) {
    const isOverridden = overrides.serviceUrls.has(service.type);
    const entryHosts = isOverridden ? [] : (getDefinition(service.type)?.allowedHosts ?? []);
    return allowedHostsFor(entryHosts, effectiveUrl(service), { siteWide: serviceHostsSiteWide(service.type) });
  }

  /** Of the living view, which may have learned one; else worked out. */
  function hostsById(id: string): readonly string[] {
    const service = registry.get(id);
    return livingView(stage, id)?.allowedHosts ?? (service ? effectiveAllowedHosts(service) : []);
  }

  /** A service that nobody knows any more is treated with care. */
  function requiresHttps(id: string): boolean {
    const service = registry.get(id);
    return !service || instanceRequiresHttps(effectiveUrl(service));
  }

  return Object.freeze({
    effectiveUrl,
    effectiveAllowedHosts,
    hostsById,
    isOwnPage: (id: string, address: string) =>
      pageOnServiceHost(address, hostsById(id), { requireHttps: requiresHttps(id) }),
    /** The host of a web page that is not the service's own; null for its own pages and for blank ones. */
    foreignHost: (id: string, address: string) =>
      offHostOf(address, hostsById(id), { requireHttps: requiresHttps(id) }),
  });
}
