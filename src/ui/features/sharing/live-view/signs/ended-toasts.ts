// Says that a session is over, how long it lasted and why it ended.
import type { LiveViewSessionInfo } from '../../../../../shared/sharing/live-view-status';
import { toast } from '../../../../logic/toasts/toast-queue';
import { loadLiveViewHistory } from '../live-view-actions';
import { isActiveSession, liveViewResource, useLiveViewStore } from '../live-view-store';
import { getLiveViewTranslator } from '../live-view-translator';
import { durationWords, elapsedBetween, liveViewEndReasonText } from '../session-texts';

/**
 * Watches the store of live view for the whole life of the page and shows a toast for each active
 * session that disappears from it. The flag keeps this to one subscription, although several
 * components may start the watcher.
 */
let isWatching = false;

async function liveViewEndedToast({ sid, startedAt }: LiveViewSessionInfo) {
  // Must come before the history is read, since the entry of a session that has just ended is
  // looked up there.
  await loadLiveViewHistory(); // refused while the application is locked
  const entry = useLiveViewStore.getState().history?.find((known) => known.sid === sid);
  const translator = getLiveViewTranslator();
  // Without an entry the current time stands in for the end, and the toast gives the duration with
  // no reason.
  const duration = durationWords(elapsedBetween(startedAt, entry?.endedAt ?? Date.now()), translator);
  const reason = entry && liveViewEndReasonText(entry.reason, translator);
  const description = reason ? translator.t('toast.endedBody', { duration, reason }) : duration;
  toast.info(translator.t('toast.ended'), { id: `liveview-ended-${sid}`, description });
}

/** Once, for the life of the page. */
export function watchLiveViewEnded() {
  if (isWatching) return;
  isWatching = true;
  liveViewResource.store.subscribe(({ data }, before) => {
    const isGone = ({ sid }: LiveViewSessionInfo) => !data?.sessions.some((session) => session.sid === sid);
    // Compares with the state before the change, as the new one no longer holds the session. Those
    // that were still waiting for the PIN end without a toast.
    for (const session of before.data?.sessions.filter(isActiveSession).filter(isGone) ?? [])
      void liveViewEndedToast(session);
  });
}
