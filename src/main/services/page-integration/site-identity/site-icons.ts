// Gives a service that was added by its address the icon of its site, as long as it has none.
import { createHash } from 'node:crypto';
import type { Image, Page } from '../../../../host/api';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { ServiceRegistry } from '../../registry/registry';
import type { FeatureHook } from '../../views/hooks/feature-hook';
import { type FoundIcon, fetchBestFavicon } from './fetch-best-favicon';
import { isDrawn, rankCandidates } from './icon-candidates';

const FAVICON_DELAY_MS = 1_500; // pages change their icons while they load
const FAVICON_MAX_ATTEMPTS = 3;
const FAVICON_RETRY_MS = 30_000;

export type SiteIconsDeps = {
  registry: Pick<ServiceRegistry, 'get' | 'update'>;
  isOnServiceHost: (id: string, address: string) => boolean;
  rasterizer: { fitImage(dataUrl: string, side: number): Promise<Image | null> };
  timers: Timers;
  log: Logger;
};

const digestOf = (dataUrl: string) => createHash('sha256').update(dataUrl).digest('base64url');

/** Whether the service shows what its page drew, for want of a file: perhaps in an earlier run. */
const hasDrawnIcon = ({ iconDataUrl, drawnIcon }: ServiceInstance) =>
  iconDataUrl !== null && drawnIcon !== undefined && drawnIcon === digestOf(iconDataUrl);

export function createSiteIcons({ registry, isOnServiceHost, rasterizer, timers, log }: SiteIconsDeps) {
  const tries = new Map<string, { count: number; lastAt: number }>();
  const running = new Set<string>();
  /** What came from a site, and at which address of the service. */
  const given = new Map<string, { icon: FoundIcon | null; url: string }>();

  /** The service's address, while it needs an icon. After a change of the address, that of the former site is none. */
  function addressWithoutIcon(id: string): string | null {
    const service = registry.get(id);
    if (!service) return null;
    const { iconDataUrl, url } = service;
    const last = given.get(id);
    const isOfFormerSite = last?.icon?.dataUrl === iconDataUrl && last?.url !== url;
    return iconDataUrl === null || isOfFormerSite || hasDrawnIcon(service) ? url : null;
  }

  function mayTry(id: string): boolean {
    const past = tries.get(id);
    return !past || (past.count < FAVICON_MAX_ATTEMPTS && timers.monotonicMs() - past.lastAt >= FAVICON_RETRY_MS);
  }

  async function look(id: string, { url, session }: Pick<Page, 'url' | 'session'>, icons: readonly string[]) {
    const address = addressWithoutIcon(id);
    if (address === null || running.has(id) || !mayTry(id) || !isOnServiceHost(id, url)) return;
    const service = registry.get(id);
    const isDrawnShown = service !== undefined && hasDrawnIcon(service);
    const candidates = rankCandidates(icons, url).filter(({ address }) => !(isDrawnShown && isDrawn(address)));
    tries.set(id, { count: (tries.get(id)?.count ?? 0) + 1, lastAt: timers.monotonicMs() });
    running.add(id);
    try {
      const icon = await fetchBestFavicon(candidates, {
        fetch: (file, options) => session.fetch(file, { ...options, initiator: url }),
        fitImage: rasterizer.fitImage,
        timers,
      });
      if (icon === null) log.debug('favicon layanan kustom tidak ditemukan', { id });
      if (addressWithoutIcon(id) !== address || (icon === null && isDrawnShown)) return;
      const drawnIcon = icon?.isDrawn ? { drawnIcon: digestOf(icon.dataUrl) } : {};
      registry.update(id, { iconDataUrl: icon?.dataUrl ?? null, ...drawnIcon });
      given.set(id, { icon, url: address });
      if (icon !== null) log.info('ikon layanan kustom diambil dari favicon', { id });
    } catch (err) {
      log.warn('ikon favicon layanan kustom gagal disimpan', { id, err });
    } finally {
      running.delete(id);
    }
  }

  function follow(id: string, page: Page) {
    let icons: readonly string[] = [];
    let cancel: CancelTimer = () => {};
    const lookSoon = () => {
      cancel();
      cancel = timers.after(FAVICON_DELAY_MS, () => void look(id, page, icons));
    };
    page.onCommitted(() => {
      cancel();
      icons = [];
    });
    page.onIconsChanged(({ addresses }) => {
      // Later a page often paints its number of unread messages into the icon that it had.
      if (icons.length === 0 || !addresses.every(isDrawn)) icons = addresses;
      lookSoon();
    });
    page.onDocumentReady(lookSoon); // many sites name no icon, but have one
    page.onDestroyed(() => cancel());
  }

  const viewHook: FeatureHook = {
    name: 'site-icons',
    onView({ instance: { id, type }, page }) {
      if (type === 'custom') follow(id, page);
    },
    onInstanceChanged({ id, url, iconDataUrl }, next) {
      const isIconGone = iconDataUrl !== null && next.iconDataUrl === null;
      if (next.url !== url || isIconGone) tries.delete(id);
    },
    onInstanceRemoved(id) {
      tries.delete(id);
      given.delete(id);
    },
  };
  return Object.freeze({ viewHook });
}
