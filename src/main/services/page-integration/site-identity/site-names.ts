// Names a service that was added by its address after its site, as long as the user has not named it.
import { normalizeName } from '../../../../shared/base/names';
import { DEFAULT_CUSTOM_NAMES, type ServiceInstance } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import type { ServiceRegistry } from '../../registry/registry';
import type { FeatureHook } from '../../views/hooks/feature-hook';
import { nameFromTitle } from './name-from-title';

// A site that shows no name by then shows none.
const NAME_MAX_TITLE_EVENTS = 30;
const NAME_WINDOW_MS = 180_000;

export type SiteNamesDeps = {
  registry: Pick<ServiceRegistry, 'get' | 'update'>;
  isOnServiceHost: (id: string, address: string) => boolean;
  timers: Pick<Timers, 'monotonicMs'>;
  log: Logger;
};

export function isDefaultCustomName(name: string): boolean {
  const plain = normalizeName(name)
    .toLowerCase()
    .replace(/ \d{1,4}$/, '');
  return DEFAULT_CUSTOM_NAMES.some((known) => known.toLowerCase() === plain);
}

export function createSiteNames({ registry, isOnServiceHost, timers, log }: SiteNamesDeps) {
  /** Services whose titles are still looked at. */
  const watched = new Map<string, { since: number; titles: number }>();
  /** What came from a title, and at which address of the service. */
  const given = new Map<string, Pick<ServiceInstance, 'name' | 'url'>>();

  /** After a change of the address, the name of the former site is as good as none. */
  function needsName({ id, name, url }: ServiceInstance): boolean {
    const last = given.get(id);
    return isDefaultCustomName(name) || (last?.name === name && last.url !== url);
  }

  const begin = (id: string) => void watched.set(id, { since: timers.monotonicMs(), titles: 0 });

  function look(id: string, title: string, address: string) {
    const watch = watched.get(id);
    if (!watch) return;
    const service = registry.get(id);
    const isLate = ++watch.titles > NAME_MAX_TITLE_EVENTS || timers.monotonicMs() - watch.since > NAME_WINDOW_MS;
    if (isLate || !service || !needsName(service)) {
      watched.delete(id);
      return;
    }
    const name = isOnServiceHost(id, address) ? nameFromTitle(title, address) : null;
    if (name === null) return;
    watched.delete(id);
    try {
      registry.update(id, { name });
      given.set(id, { name, url: service.url });
      log.info('nama layanan kustom diambil dari judul halaman', { id });
    } catch (err) {
      log.warn('nama dari judul halaman gagal disimpan', { id, err });
    }
  }

  const viewHook: FeatureHook = {
    name: 'site-names',
    onView({ instance: { id, type }, page }) {
      if (type !== 'custom') return;
      begin(id);
      page.onTitleChanged(({ title, isExplicit }) => {
        if (isExplicit) look(id, title, page.url);
      });
    },
    onInstanceChanged(previous, next) {
      if (next.type === 'custom' && next.url !== previous.url) begin(next.id);
    },
    onInstanceRemoved(id) {
      watched.delete(id);
      given.delete(id);
    },
  };
  return Object.freeze({ viewHook });
}
