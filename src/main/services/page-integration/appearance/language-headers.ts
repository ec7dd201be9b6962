// Asks a service's site for the languages that the user has chosen for it.
import type { Headers } from '../../../../host/api';
import { parseAcceptLanguage } from '../../../../shared/services/accept-language';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { RequestMux } from '../../views/requests/request-mux';

const NAME = 'Accept-Language';
/**
 * Drops the header in whatever case it was written before adding the new one, so that exactly one
 * is left. The other headers keep their order.
 */
const withLanguage = (headers: Headers, language: string): Headers => [
  ...headers.filter(([name]) => name.toLowerCase() !== NAME.toLowerCase()),
  [NAME, language],
];

/**
 * Keeps one way to unsubscribe per service, so each service has at most one handler at a time.
 */
export function createLanguageHeaders(log: Pick<Logger, 'warn'>) {
  const stops = new Map<string, () => void>();

  function forget(id: string) {
    stops.get(id)?.();
    stops.delete(id);
  }

  return Object.freeze({
    /** For all requests of the service's storage session, its popups' too. */
    apply({ id, appearance: { acceptLanguage } }: ServiceInstance, mux: RequestMux) {
      // Comes before the checks, so a setting that is now empty or invalid also ends the earlier
      // handler.
      forget(id);
      if (acceptLanguage === null) return;
      const language = parseAcceptLanguage(acceptLanguage);
      if (language === null) {
        log.warn('Accept-Language layanan tidak valid; diabaikan', { id });
        return;
      }
      // The language is fixed when the handler is made. A new setting takes effect only through
      // another `apply`.
      const addLanguage = (_request: unknown, headers: Headers) => ({ headers: withLanguage(headers, language) });
      stops.set(id, mux.onBeforeSendHeaders('appearance', addLanguage));
    },
    forget,
  });
}
