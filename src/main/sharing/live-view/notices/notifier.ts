// Tells the owner on the desktop whenever somebody watches. No setting keeps these notices back.
import type { Notifications } from '../../../../host/api';
import { UUID_PATTERN } from '../../../../shared/base/identifiers';
import type { Lang } from '../../../../shared/base/language';
import type { LiveViewViewer } from '../../../../shared/sharing/live-view-status';
import type { LiveViewEndReason } from '../../../../shared/sharing/live-view-vocabulary';
import type { Logger } from '../../../base/logging/log';
import { t } from '../../../base/texts/texts';
import { createShownNotifications } from '../../../desktop/notifications/shown-notifications';
import { durationText, liveViewReasonText, liveViewText, viewerLabel } from './notice-texts';

/**
 * Put in front of every tag made here, and cut off again by its length in activate. The service
 * registers activations under the same prefix.
 */
export const LIVE_VIEW_TAG_PREFIX = 'hv-liveview-';

export type NoticeInfo = {
  sid: string;
  serviceName: string;
  viewer: LiveViewViewer;
  member?: { id: string; name: string | null };
};
export type NotifierDeps = {
  notifications: Pick<Notifications, 'isSupported' | 'create'>;
  platform: string;
  privacyActive: () => boolean;
  showWindow: () => void;
  stop: (sid: string) => void;
  /**
   * A function, so that each notice uses the language chosen at that moment.
   */
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

export function createLiveViewNotifier({
  notifications,
  platform,
  privacyActive,
  showWindow,
  stop,
  lang,
  now,
  log,
}: NotifierDeps) {
  const shown = createShownNotifications({ notifications, lang, log });
  // Elsewhere the notice gets no End button, and its text tells the owner to click and end the
  // session in the application.
  const hasButtons = platform === 'win32' || platform === 'darwin';
  const text = (key: Parameters<typeof liveViewText>[1], params?: Record<string, string>) =>
    liveViewText(lang(), key, params);

  function activate(tag: string, actionIndex: number | null) {
    const sid = tag.slice(LIVE_VIEW_TAG_PREFIX.length);
    // Only a start notice has the bare session id behind the prefix. A click on the body, or a tag
    // that is no session id, opens the window.
    if (actionIndex === 0 && UUID_PATTERN.test(sid)) stop(sid);
    else showWindow();
  }

  function show(name: string, content: { title: string; body: string; actions?: string[]; closeText?: string }) {
    const owner = { tag: LIVE_VIEW_TAG_PREFIX + name };
    // Under privacy the whole content is replaced, not just the words: the service and viewer stay
    // hidden, and the End button goes too.
    const told = privacyActive()
      ? { title: t(lang(), 'privacy.genericTitle'), body: t(lang(), 'privacy.genericBody') }
      : content;
    shown.announce(owner);
    shown.show(owner, { ...told, ...(platform === 'win32' && { id: owner.tag }) }, showWindow, (index) =>
      activate(owner.tag, index),
    );
  }

  return Object.freeze({
    activate,
    started({ sid, serviceName, viewer, member }: NoticeInfo) {
      // A member on a platform without buttons gives 'startBodyMemberClick'; the owner on one with
      // buttons gives plain 'startBody'.
      const body = text(`startBody${member ? 'Member' : ''}${hasButtons ? '' : 'Click'}`, {
        service: serviceName,
        viewer: viewerLabel(lang(), viewer),
        member: member?.name ?? text('memberUnknown'),
      });
      show(sid, {
        title: text('startTitle'),
        body,
        ...(hasButtons && { actions: [text('endAction')], closeText: text('close') }),
      });
    },
    ended({ sid }: NoticeInfo, reason: LiveViewEndReason, durationMs: number) {
      const body = text('endBody', {
        duration: durationText(lang(), durationMs),
        reason: liveViewReasonText(lang(), reason),
      });
      // The suffix gives the end notice a tag apart from that of the start.
      show(`${sid}-end`, { title: text('endTitle'), body });
    },
    pinLocked(isDisabled: boolean) {
      const kind = isDisabled ? 'pinAbuse' : 'pinLocked';
      // No session belongs to this notice, so the time sets its tag apart from earlier ones.
      show(`pin-${now()}`, { title: text(`${kind}Title`), body: text(`${kind}Body`) });
    },
  });
}
