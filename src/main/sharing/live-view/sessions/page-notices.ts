// Tells the viewer what the controlled page tried to do at this computer.
import { clipCodePoints } from '../../../../shared/base/cut-text';
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import { SlidingWindowLimiter } from '../../../base/limits/sliding-window-limiter';
import type { RemoteControlHooks } from '../../../services/views/remote/remote-control';
import type { LiveViewSessionDeps } from './session-deps';
import type { TellViewer } from './viewer-channel';

/**
 * Turns the hooks of remote control into messages for the viewer. Notices pass a limiter that
 * counts each kind apart, so a page that repeats one kind does not use up the others' share;
 * addresses to open are checked for form and length instead.
 */
const EVENT_NOTICE_PER_SEC = 5;

export function createPageNotices(
  { newId, timers }: Pick<LiveViewSessionDeps, 'newId' | 'timers'>,
  tell: TellViewer,
): RemoteControlHooks {
  const perKind = new SlidingWindowLimiter(EVENT_NOTICE_PER_SEC, 1_000);
  return {
    notice(kind, detail) {
      const isInStatus = kind === 'local_user_active' || kind === 'ai_busy';
      // The two status kinds are dropped before tryTake, so they use up nothing. What exceeds the
      // limit is dropped too, not sent later.
      if (isInStatus || !perKind.tryTake(kind, timers.monotonicMs())) return;
      tell({
        t: 'notice',
        kind,
        ...(detail && { detail: clipCodePoints(detail, LIVE_VIEW_LIMITS.noticeDetailMaxChars) }),
      });
    },
    offerUrl(url, kind) {
      // Only http and https addresses without white space pass, so 'file:' or 'javascript:' never
      // reaches the viewer. Anything else is ignored without a notice.
      if (url.length <= LIVE_VIEW_LIMITS.openUrlMaxChars && /^https?:\/\/\S+$/i.test(url))
        tell({ t: 'open_url', id: newId(), url, kind });
    },
  };
}
