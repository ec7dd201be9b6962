// Brings a record that came from outside in line with the catalog and the address policy of this version.
import type { ServiceDefinition } from '../../../shared/services/catalog';
import { MAX_ICON_BYTES, type ServiceInstance } from '../../../shared/services/service';
import { regexProblem } from '../../../shared/services/unread-pattern';
import { checkServiceUrl } from '../../base/addresses/address-policy';
import type { Logger } from '../../base/logging/log';
import { dataUrlBytes, parseService } from './service-record';

export const isSameAddress = (a: string, b: string): boolean => {
  const first = checkServiceUrl(a);
  const second = checkServiceUrl(b);
  return first.ok && second.ok ? first.url === second.url : a.trim() === b.trim();
};

type AddressChange = Partial<Pick<ServiceInstance, 'url' | 'enabled'>>;

function fitAddress(service: ServiceInstance, definition: ServiceDefinition, log: Pick<Logger, 'warn'>): AddressChange {
  const { id } = service;
  if (!definition.allowCustomUrl) {
    const catalogUrl = checkServiceUrl(definition.url);
    if (!catalogUrl.ok || isSameAddress(service.url, catalogUrl.url)) return {};
    log.warn('URL layanan dari berkas tidak sama dengan katalog; dikembalikan ke URL katalog', { id });
    return { url: catalogUrl.url };
  }
  const own = checkServiceUrl(service.url);
  if (own.ok) return { url: own.url };
  if (service.enabled) {
    log.warn('URL layanan dari berkas tidak valid; layanan dinonaktifkan', { id, problem: own.problem });
  }
  return { enabled: false };
}

function fitUnreadPattern({ id, type, customUnreadRegex: pattern }: ServiceInstance, log: Pick<Logger, 'warn'>) {
  if (pattern === null) return null;
  const problem = type === 'custom' ? regexProblem(pattern) : 'bukan layanan kustom';
  if (problem === null) return pattern;
  log.warn('pola unread dari berkas dibuang', { id, problem });
  return null;
}

/** Answers the very same record when nothing needs to change. */
export function fitToCatalog(
  service: ServiceInstance,
  definition: ServiceDefinition | undefined,
  log: Pick<Logger, 'warn'>,
): ServiceInstance {
  const { snoozeUntil, iconDataUrl } = service;
  const changes: Partial<ServiceInstance> = {
    ...(definition && fitAddress(service, definition, log)),
    customUnreadRegex: fitUnreadPattern(service, log),
    snoozeUntil: snoozeUntil !== null && Number.isNaN(Date.parse(snoozeUntil)) ? null : snoozeUntil,
    iconDataUrl: iconDataUrl !== null && dataUrlBytes(iconDataUrl) > MAX_ICON_BYTES ? null : iconDataUrl,
  };
  const fitted = { ...service, ...changes };
  const isSame = Object.keys(changes).every((field) => Reflect.get(fitted, field) === Reflect.get(service, field));
  return isSame ? service : parseService(fitted);
}
