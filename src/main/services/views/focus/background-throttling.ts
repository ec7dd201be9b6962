// Which hidden pages are throttled, that is, told that nobody looks so that they do less: those of on-demand services.
// Timers and sockets run in all hidden pages; frames are drawn only for those that somebody works in.
import {
  resolveLifecycle,
  resolveSleepPolicy,
  type ServiceSleepPolicy,
} from '../../../../shared/services/service-options';
import { isWorkedIn, type LeaseUse, type RemoteUse } from '../service-use';
import type { ViewEntry } from '../service-view';
import { type Stage, windowDrawn } from '../stage';
import type { ViewsDeps } from '../views-deps';
import type { PageVisibilitySync } from './page-visibility';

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

export type PaintingFacts = { isWorkedIn: boolean; isHeldAwake: boolean };
export type Painting = 'always' | 'unless_minimized' | 'when_shown';

/** An awake hold lasts for days, and a page that paints in a minimized window takes its open chat for read. */
export function decidePainting({ isWorkedIn, isHeldAwake }: PaintingFacts): Painting {
  if (isWorkedIn) return 'always';
  return isHeldAwake ? 'unless_minimized' : 'when_shown';
}

export type BackgroundThrottling = ReturnType<typeof createBackgroundThrottling>;
export type BackgroundThrottlingDeps = {
  application: Pick<ViewsDeps, 'log' | 'registry' | 'getDefinition' | 'screenShare'>;
  stage: Stage;
  remote: Pick<RemoteUse, 'isWatched' | 'isControlled'>;
  leases: LeaseUse;
  pageVisibility: Pick<PageVisibilitySync, 'update'>;
};

export function createBackgroundThrottling(deps: BackgroundThrottlingDeps) {
  const { application, stage, leases, pageVisibility } = deps;
  const { registry, getDefinition, screenShare, log } = application;
  const holds = new WeakMap<ViewEntry, { painting: Painting; end?: () => void }>();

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

  function applyPainting(view: ViewEntry) {
    const { id } = view;
    const painting = decidePainting({
      isWorkedIn: isWorkedIn(view, deps) || isShared(id),
      isHeldAwake: leases.isHeldAwake(id),
    });
    const before = holds.get(view);
    if (before?.painting === painting) return;
    const restsWhenMinimized = painting === 'unless_minimized';
    holds.set(view, {
      painting,
      end: painting === 'when_shown' ? undefined : view.view.holdRealSize({ restsWhenMinimized }),
    });
    before?.end?.(); // only now, so that the page does not rest in between
  }

  function wantsThrottling(view: ViewEntry): boolean {
    const { id } = view;
    const service = registry.get(id);
    return decideThrottling({
      lifecycle: resolveLifecycle(service && getDefinition(service.type)),
      sleep: resolveSleepPolicy(service),
      isInForeground: stage.activeId === id && windowDrawn(stage.window) && !stage.isAppLocked,
      isHeld: isWorkedIn(view, deps) || leases.isHeldAwake(id),
      isHeardOrShared: () => view.page.isAudible || isShared(id),
    });
  }

  return Object.freeze({
    update() {
      if (stage.isDisposed) return;
      for (const view of stage.views.values()) {
        if (view.isClosing || view.page.isDestroyed) continue;
        applyPainting(view);
        const isThrottled = wantsThrottling(view);
        if (view.isThrottled === isThrottled) continue;
        view.isThrottled = isThrottled;
        log.debug('throttling latar layanan diubah', { id: view.id, isThrottled });
      }
      pageVisibility.update();
    },
  });
}
