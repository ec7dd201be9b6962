// Follows the services as they are switched on and off, changed and removed.
import type { ServiceInstance } from '../../../../shared/services/service';
import { resolveKeepSignedIn, resolveSleepPolicy } from '../../../../shared/services/service-options';
import { WITHOUT_PAGE } from '../../registry/runtime';
import type { TitleUnread } from '../events/title-unread';
import type { BackgroundThrottling } from '../focus/background-throttling';
import type { LeaseTable } from '../leases/lease-table';
import type { InstanceChanges } from '../life/instance-changes';
import type { PageZoom } from '../life/page-zoom';
import type { DestroyEntry } from '../life/view-closing';
import type { OpenView } from '../life/view-opening';
import type { HookRecovery } from '../recovery/hook-recovery';
import type { RememberedPages } from '../sessions/remembered-pages';
import { livingView, type Stage } from '../stage';
import type { ViewManagerDeps } from './manager-deps';

export type ServiceChangesDeps = {
  application: Pick<ViewManagerDeps, 'registry' | 'runtime' | 'overrides' | 'hooks'>;
  stage: Stage;
  destroyEntry: DestroyEntry;
  hookRecovery: Pick<HookRecovery, 'clearHookRetry'>;
  instanceChanges: InstanceChanges;
  zoom: Pick<PageZoom, 'apply'>;
  titles: Pick<TitleUnread, 'recount'>;
  throttling: Pick<BackgroundThrottling, 'update'>;
  pages: Pick<RememberedPages, 'drop'>;
  openView: OpenView;
  leases: Pick<LeaseTable, 'clear'>;
  clearActive: () => void;
  /** Forgets all that the views still know of a removed service. */
  forget: (serviceId: string) => void;
};

export function createServiceChanges(deps: ServiceChangesDeps) {
  const { application, stage, hookRecovery, instanceChanges } = deps;
  const { registry, runtime } = application;

  /** The service was switched off or removed. Only a removed one stops being the active one. */
  function destroy(id: string) {
    const isRemoved = !registry.get(id);
    deps.leases.clear(id);
    deps.pages.drop(id);
    const view = livingView(stage, id);
    if (view) deps.destroyEntry(view, isRemoved ? 'remove' : 'disable');
    if (isRemoved) deps.forget(id);
    if (stage.activeId === id && isRemoved) deps.clearActive();
  }

  function switchOff(id: string) {
    hookRecovery.clearHookRetry(id);
    destroy(id);
    runtime.patch(id, WITHOUT_PAGE);
  }

  function applyToView(next: ServiceInstance, previous: ServiceInstance) {
    const view = livingView(stage, next.id);
    if (!view) return;
    if (next.zoom !== previous.zoom) deps.zoom.apply(view);
    if (next.customUnreadRegex !== previous.customUnreadRegex) deps.titles.recount(view);
    if (resolveSleepPolicy(next) !== resolveSleepPolicy(previous)) deps.throttling.update();
  }

  return Object.freeze({
    destroy,
    /** Every change of a service's record, before others act on it. */
    onInstanceUpdated(next: ServiceInstance, previous: ServiceInstance) {
      const { id } = next;
      if (!resolveKeepSignedIn(next)) deps.pages.drop(id);
      if (previous.enabled && !next.enabled) switchOff(id);
      void instanceChanges.applyInstanceChange(next, previous);
      const isSwitchedOn = next.enabled && !previous.enabled;
      if (isSwitchedOn && (stage.activeId === id || !application.overrides.noWarmup)) deps.openView(id);
      else applyToView(next, previous);
    },
    /** The features have let go of the service when it answers; its data can then be deleted. */
    async instanceRemoved(id: string): Promise<void> {
      hookRecovery.clearHookRetry(id);
      await application.hooks.instanceRemoved(id);
    },
  });
}
