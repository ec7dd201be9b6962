// What the settings page asks of the services' right to camera and microphone.
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { MediaPermissionService } from './media-permission-service';

export const mediaUiPart = (
  media: Pick<MediaPermissionService, 'list' | 'revoke' | 'refused' | 'askAgain' | 'readDevices'>,
): UiPartsOf<'media'> => ({
  media: {
    requests: {
      'media:permissions:list': media.list,
      'media:permissions:revoke': media.revoke,
      'media:permissions:refused': media.refused,
      'media:permissions:askAgain': media.askAgain,
      'media:devices:names': media.readDevices,
    },
  },
});
