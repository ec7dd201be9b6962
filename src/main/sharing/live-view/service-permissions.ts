// Which services may be watched or controlled. A service behind a lock never gets a permission by itself.
import { resolveLiveViewSettingsV2 } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { CoreError } from '../../../shared/base/core-error';
import type { ServiceInstance, ServiceLiveView } from '../../../shared/services/service';
import { resolveLiveViewPermission } from '../../../shared/services/service-options';
import type { LiveViewMode } from '../../../shared/sharing/live-view-vocabulary';
import { t } from '../../base/texts/texts';
import type { LiveViewDeps } from './live-view-deps';

export function createServicePermissions(
  { settings, registry, neighbours, lang, log }: LiveViewDeps,
  isPinSet: () => boolean,
) {
  let known: ReadonlySet<string> | null = null;
  const forNewServices = () => resolveLiveViewSettingsV2(settings.get()).newServicePermission;
  const isProtected = (id: string) =>
    attempt(
      () => settings.get().lock.services.includes(id) || neighbours.lock.isServiceLocked(id),
      () => true,
    );

  /** One service that fails does not keep the others from theirs. */
  function tryToSet(id: string, liveView: ServiceLiveView): boolean {
    try {
      registry.setLocalFields(id, { liveView });
      return true;
    } catch (err) {
      log.warn('izin Tampilan Langsung layanan gagal diubah', { id, err });
      return false;
    }
  }

  function giveToNew(id: string) {
    const service = registry.get(id);
    if (service && service.liveView === undefined && forNewServices() !== 'off' && !isProtected(id))
      tryToSet(id, forNewServices());
  }

  return Object.freeze({
    given(): Record<string, LiveViewMode> {
      const pairs = registry.list().map((service) => [service.id, resolveLiveViewPermission(service)]);
      return Object.fromEntries(pairs.filter(([, permission]) => permission !== 'off'));
    },

    /** When live view is switched on for the first time. */
    seedPermissions() {
      if (settings.get().liveView?.newServicePermission === undefined)
        settings.update({ liveView: { newServicePermission: 'control' } });
      for (const { id, liveView } of registry.list())
        if (liveView === undefined) tryToSet(id, isProtected(id) ? 'off' : forNewServices());
    },

    noteServices() {
      const ids = registry.list().map(({ id }) => id);
      const added = ids.filter((id) => known?.has(id) === false);
      known = new Set(ids);
      // Whoever adds a service may not be done with it yet.
      if (isPinSet()) for (const id of added) queueMicrotask(() => giveToNew(id));
    },

    async set(id: string, liveView: ServiceLiveView): Promise<ServiceInstance> {
      if (!registry.get(id)) throw new CoreError('not_found', t(lang(), 'err.notFound'));
      if (neighbours.lock.isServiceLocked(id)) throw new CoreError('locked', t(lang(), 'err.locked'));
      return registry.setLocalFields(id, { liveView });
    },

    async setAll(permission: LiveViewMode) {
      const wanting = registry.list().filter(({ id, liveView }) => liveView !== permission && !isProtected(id));
      const changed = wanting.filter(({ id }) => tryToSet(id, permission)).length;
      log.info('izin Tampilan Langsung semua layanan diubah', { permission, changed });
      return { changed };
    },
  });
}
