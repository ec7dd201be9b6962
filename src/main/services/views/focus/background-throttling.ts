// Lets the browser slow down the hidden pages of on-demand services. Chats must go on receiving at full speed.
import {
  resolveLifecycle,
  resolveSleepPolicy,
  type ServiceSleepPolicy,
} from '../../../../shared/services/service-options';
import { createQuietLog } from '../../../base/limits/quiet-log';
import type { ManagerDuties } from '../manager-duties';
import type { ServiceView } from '../service-view';
import { isDrawn, type Stage } from '../stage';
import type { ViewsDeps } from '../views-deps';

export type ThrottlingFacts = {
  lifecycle: 'chat' | 'ondemand';
  sleep: ServiceSleepPolicy;
  isInForeground: boolean;
  /** Automation, a feature or a remote viewer needs the page at full speed. */
  isHeld: boolean;
  /** It plays sound or its picture is shared. Asked last, since it takes a look at the page. */
  isHeardOrShared: () => boolean;
};

export function decideThrottling(facts: ThrottlingFacts): boolean {
  if (facts.lifecycle !== 'ondemand' || facts.sleep === 'never') return false;
  return !facts.isInForeground && !facts.isHeld && !facts.isHeardOrShared();
}

export type BackgroundThrottling = ReturnType<typeof createBackgroundThrottling>;
export type BackgroundThrottlingDeps = Pick<ViewsDeps, 'log' | 'now' | 'registry' | 'getDefinition' | 'screenShare'> & {
  stage: Stage;
  remote: Pick<ManagerDuties['remote'], 'isWatched' | 'isControlled'>;
  leases: ManagerDuties['leases'];
};

export function createBackgroundThrottling(deps: BackgroundThrottlingDeps) {
  const { stage, remote, leases, registry, getDefinition, screenShare, log, now } = deps;
  const quietLog = createQuietLog(log, now);

  function isShared(id: string): boolean {
    try {
      return (
        screenShare()
          ?.status()
          .shares.some(({ instanceId }) => instanceId === id) === true
      );
    } catch {
      return false;
    }
  }

  function wantsThrottling(view: ServiceView): boolean {
    const { id } = view;
    const service = registry.get(id);
    return decideThrottling({
      lifecycle: resolveLifecycle(service && getDefinition(service.type)),
      sleep: resolveSleepPolicy(service),
      isInForeground: stage.activeId === id && isDrawn(stage.window) && !stage.isAppLocked,
      isHeld:
        view.automation !== null ||
        leases.isLeased(id) ||
        leases.isHeldAwake(id) ||
        remote.isWatched(id) ||
        remote.isControlled(id),
      isHeardOrShared: () => view.page.isAudible || isShared(id),
    });
  }

  return Object.freeze({
    update() {
      if (stage.isDisposed) return;
      for (const view of stage.views.values()) {
        if (view.isClosing || view.page.isDestroyed) continue;
        const isWanted = wantsThrottling(view);
        if (view.isThrottled === isWanted) continue;
        try {
          view.page.setBackgroundThrottling(isWanted);
          view.isThrottled = isWanted;
          log.debug('throttling latar layanan diubah', { id: view.id, isThrottled: isWanted });
        } catch (error) {
          quietLog.debug(view.id, 'throttling latar gagal diubah', { id: view.id, err: error });
        }
      }
    },
  });
}
