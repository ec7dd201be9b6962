// Tells the UI where a service's page is: its address, its history, and a host that is not the service's own.
import { safeOrigin } from '../../../base/addresses/address-policy';
import type { ServiceAddresses } from '../service-addresses';
import type { ViewEntry } from '../service-view';
import type { ViewsDeps } from '../views-deps';

const URL_MAX = 2_048;
const MAX_WARNED_HOSTS = 50;

export type NavState = ReturnType<typeof createNavState>;
export type NavStateDeps = {
  application: Pick<ViewsDeps, 'runtime' | 'log'>;
  addresses: Pick<ServiceAddresses, 'foreignHost'>;
};

export function createNavState({ application, addresses }: NavStateDeps) {
  const { runtime, log } = application;
  /** Once for each foreign host of a view. */
  function warn({ id, page, document }: ViewEntry, host: string) {
    if (document.offHostWarned.has(host)) return;
    if (document.offHostWarned.size >= MAX_WARNED_HOSTS) document.offHostWarned.clear();
    document.offHostWarned.add(host);
    log.warn('view layanan menampilkan halaman di luar host layanannya', { id, origin: safeOrigin(page.url) });
  }

  return (view: ViewEntry) => {
    const { id, page, document } = view;
    if (page.isDestroyed) return;
    const offHost = addresses.foreignHost(id, page.url);
    document.offHost = offHost;
    if (offHost) warn(view, offHost);
    const url = page.url.length > URL_MAX ? `${page.url.slice(0, URL_MAX - 1)}…` : page.url || null;
    runtime.patch(id, { url, canGoBack: page.canGoBack, canGoForward: page.canGoForward, offHost });
  };
}
