// What the main window's page asks and hears of live view.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { LiveViewService } from './contract';

export const liveViewUiPart = (liveView: LiveViewService): UiPartsOf<'liveView'> => ({
  liveView: {
    requests: {
      ...requestsFrom('liveView', liveView),
      'liveView:stop': (sessionId) => liveView.stopSession(sessionId),
    },
    events: { 'liveView:changed': liveView.onChange },
  },
});
