// Tells on the desktop that a service began to share while nobody looked at the application.
import type { Notifications } from '../../../host/api';
import type { Lang } from '../../../shared/base/language';
import { SCREEN_SHARE_ID_PATTERN } from '../../../shared/sharing/call-contract';
import type { ScreenShareView } from '../../../shared/sharing/screen-share';
import type { Logger } from '../../base/logging/log';
import { t } from '../../base/texts/texts';
import { createShownNotifications } from '../../desktop/notifications/shown-notifications';
import { screenShareText } from './screen-share-texts';

/**
 * Shows a desktop notification for a new share and turns a click into either the end of that share
 * or the opening of the window. The share id travels inside the tag, so a click can be handled
 * from the tag alone, both from a notification shown here and through activate when it is called
 * from outside.
 */
export const SCREEN_SHARE_TAG_PREFIX = 'hv-screenshare-';

export type ShareNotifierDeps = {
  notifications: Pick<Notifications, 'isSupported' | 'create'>;
  platform: string;
  /** No names may be shown. */
  isHidden: () => boolean;
  showWindow: () => void;
  stop: (shareId: string) => void;
  lang: () => Lang;
  log: Logger;
};

export function createShareNotifier(deps: ShareNotifierDeps) {
  const { notifications, platform, isHidden, showWindow, stop, lang, log } = deps;
  const shown = createShownNotifications({ notifications, lang, log });
  const hasButtons = platform === 'win32' || platform === 'darwin';

  // Only index 0 stops a share, and only if the rest of the tag has the form of a share id. For
  // 'hv-screenshare-abc' the rest is 'abc'; if that fails the pattern, or the index is null, the
  // window opens instead.
  function activate(tag: string, actionIndex: number | null) {
    const shareId = tag.slice(SCREEN_SHARE_TAG_PREFIX.length);
    if (actionIndex === 0 && SCREEN_SHARE_ID_PATTERN.test(shareId)) stop(shareId);
    else showWindow();
  }

  function contentOf(serviceName: string) {
    // The generic text comes without actions, so it offers no stop button either.
    if (isHidden()) return { title: t(lang(), 'privacy.genericTitle'), body: t(lang(), 'privacy.genericBody') };
    return {
      title: screenShareText(lang(), 'startTitle', { service: serviceName }),
      body: screenShareText(lang(), hasButtons ? 'startBody' : 'startBodyClick'),
      ...(hasButtons && { actions: [screenShareText(lang(), 'stopAction')] }),
      ...(platform === 'darwin' && { closeText: screenShareText(lang(), 'close') }),
    };
  }

  return Object.freeze({
    activate,
    started({ shareId, serviceName }: ScreenShareView) {
      const owner = { tag: SCREEN_SHARE_TAG_PREFIX + shareId };
      // On Windows the tag also serves as the notification's id.
      const options = { ...contentOf(serviceName), ...(platform === 'win32' && { id: owner.tag }) };
      shown.announce(owner);
      shown.show(owner, options, showWindow, (index) => activate(owner.tag, index));
    },
  });
}
