// Gives live view a place in the application.
import { join } from 'node:path';
import type { LiveViewDesktopFrame } from '../../../shared/sharing/live-view-frames';
import { publishTestHook } from '../../base/development/test-hook';
import type { LiveViewService } from '../../sharing/live-view/contract';
import { createLiveView } from '../../sharing/live-view/live-view-service';
import { liveViewUiPart } from '../../sharing/live-view/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireLiveView(deps: FeatureDeps): Feature<LiveViewService, 'liveView'> {
  const { host, environment, overrides, userData, core, desktop, features, showWindow, lang, now, timers } = deps;
  const { settings, registry, runtime, views } = core;
  const log = deps.log.child('liveview');
  /** What the hub would get, when an end-to-end test plays the hub. */
  const looped: LiveViewDesktopFrame[] | null =
    overrides.e2e && environment['HV_TEST_LIVEVIEW_LOOPBACK'] === '1' ? [] : null;
  const liveView = createLiveView({
    userData,
    platform: host.app.platform,
    settings,
    registry,
    runtime,
    views,
    neighbours: features,
    videoEncoding: () => host.app.videoEncoding,
    async loadEngine(ports) {
      const { createLiveViewEngine } = await import('../../sharing/live-view/engine');
      return createLiveViewEngine(
        { host, views, pagesDir: join(host.app.appFolder, 'dist/ui'), now, timers, log },
        looped ? { ...ports, sendHub: (frame) => looped.push(frame) > 0 } : ports,
      );
    },
    notifications: host.notifications,
    activations: desktop.activations,
    showWindow,
    onPersistentFailure: core.notices.storeFailed,
    lang,
    now,
    timers,
    log,
  });
  if (looped) publishTestHook('__hvLiveViewTest', { sent: looped, receive: liveView.handleHubFrame });
  return {
    service: liveView,
    ui: liveViewUiPart(liveView),
    start: liveView.start,
    stop: liveView.stop,
    pauseForUpdate: () => liveView.endAll('update_installing'),
    clearLocalData: liveView.clearLocalData,
  };
}
