// Gives live view a place in the application.
import type { LiveViewService } from '../../sharing/live-view/contract';
import { createLiveViewSubstitute } from '../../sharing/live-view/substitute';
import { liveViewUiPart } from '../../sharing/live-view/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireLiveView({ core, features, lang, log }: FeatureDeps): Feature<LiveViewService, 'liveView'> {
  const liveView = createLiveViewSubstitute({
    settings: core.settings,
    sendToHub: (frame) => features.hub.sendLiveViewFrame(frame),
    lang,
    log: log.child('live-view'),
  });
  return { service: liveView, ui: liveViewUiPart(liveView), start: liveView.start, stop: liveView.stop };
}
