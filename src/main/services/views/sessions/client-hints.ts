// Keeps the browser's own brand out of the requests of a service that presents itself as another browser.
import type { ServiceInstance } from '../../../../shared/services/service';
import type { RequestMux } from '../requests/request-mux';

const HANDLER_NAME = 'core:client-hints';
const BRAND_HEADER = /^sec-ch-ua/i;

export const hidesBrand = (userAgent: string) => !/Chrome\/\d/.test(userAgent) || /Firefox\//.test(userAgent);

export type ClientHintsDeps = {
  userAgentOf: (service: ServiceInstance) => string;
  /** Null until the service's storage session is set up. */
  muxOf: (serviceId: string) => RequestMux | null;
};

export function createClientHints({ userAgentOf, muxOf }: ClientHintsDeps) {
  const stops = new Map<string, () => void>();

  function forget(id: string) {
    stops.get(id)?.();
    stops.delete(id);
  }

  return Object.freeze({
    /** When the session is set up and whenever the service's record changes. */
    sync(service: ServiceInstance) {
      const { id } = service;
      const mux = muxOf(id);
      if (!mux || !hidesBrand(userAgentOf(service))) {
        forget(id);
        return;
      }
      if (stops.has(id)) return;
      const stop = mux.onBeforeSendHeaders(HANDLER_NAME, (_request, headers) => ({
        headers: headers.filter(([name]) => !BRAND_HEADER.test(name)),
      }));
      stops.set(id, stop);
    },
    forget,
  });
}
