// Gives screen sharing a place in the application.
import type { ScreenShareService } from '../../sharing/screen-share/contract';
import { createScreenShare } from '../../sharing/screen-share/screen-share-service';
import { screenShareUiPart } from '../../sharing/screen-share/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireScreenShare(deps: FeatureDeps): Feature<ScreenShareService, 'screenShare'> {
  const { host, core, desktop, features, showWindow, lang, now, timers } = deps;
  const screenShare = createScreenShare({
    host,
    settings: core.settings,
    registry: core.registry,
    views: core.views,
    neighbours: features,
    activations: desktop.activations,
    showWindow,
    notifyUser: core.notices.notify,
    lang,
    now,
    timers,
    log: deps.log.child('screen-share'),
  });
  return { service: screenShare, ui: screenShareUiPart(screenShare), start: screenShare.start, stop: screenShare.stop };
}
