// What the main window's page asks and hears of screen sharing.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { ScreenShareService } from './contract';

export const screenShareUiPart = (screenShare: ScreenShareService): UiPartsOf<'screenShare'> => ({
  screenShare: {
    requests: {
      ...requestsFrom('screenShare', screenShare),
      'screenShare:stop': (target, options) => screenShare.stopSharing(target, options),
    },
    events: { 'screenShare:state': screenShare.onChange },
  },
});
