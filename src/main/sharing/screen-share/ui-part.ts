// What the main window's page asks and hears of screen sharing.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { ScreenShareService } from './contract';

export const screenShareUiPart = (screenShare: ScreenShareService): UiPartsOf<'screenShare'> => ({
  screenShare: {
    requests: {
      'screenShare:status': screenShare.status,
      'screenShare:stop': (target) => screenShare.stopSharing(target),
    },
    events: { 'screenShare:state': screenShare.onChange },
  },
});
