// Tells screen readers when a session begins, is paused or ends.

import { useEffect, useRef, useState } from 'react';
import type { LiveViewSessionInfo } from '../../../../../shared/sharing/live-view-status';
import { isActiveSession } from '../live-view-store';
import { type LiveViewTranslator, useLiveViewTranslator } from '../live-view-translator';
import { sessionNames } from '../session-texts';

/**
 * Finds out what changed between two lists of sessions and speaks it through a polite live region.
 * The previous list is kept in a ref and replaced after each comparison. One message is given per
 * change, with a beginning ranked before a pause or resume, and the end announced when no session
 * is left.
 */
type Sessions = readonly LiveViewSessionInfo[];

function resolveAnnouncement(before: Sessions, now: Sessions, translator: LiveViewTranslator): string | null {
  const { t } = translator;
  const active = now.filter(isActiveSession);
  // Looks for the same session in the old list, but only if it was active there. One that moves
  // from waiting to active therefore counts as begun.
  const asBefore = ({ sid }: LiveViewSessionInfo) =>
    before.find((known) => known.sid === sid && isActiveSession(known));
  const begun = active.find((session) => !asBefore(session));
  if (begun) return t(begun.member ? 'banner.announceMember' : 'banner.announce', sessionNames(begun, translator));
  const turned = active.find((session) => asBefore(session)?.remotePaused !== session.remotePaused);
  if (turned)
    return t(turned.remotePaused ? 'pause.announcePaused' : 'pause.announceResumed', { service: turned.serviceName });
  return now.length === 0 && before.length > 0 ? t('banner.announceEnded') : null;
}

export function LiveViewAnnouncer({ sessions }: { sessions: Sessions }) {
  const translator = useLiveViewTranslator();
  // Starts with the first list, so sessions that already run on mount are not announced.
  const known = useRef(sessions);
  const [message, setMessage] = useState('');
  useEffect(() => {
    const news = resolveAnnouncement(known.current, sessions, translator);
    known.current = sessions;
    // Without news the old text stays, and the region's content doesn't change.
    if (news !== null) setMessage(news);
  }, [sessions, translator]);
  return (
    <div aria-live="polite" aria-atomic className="sr-only">
      {message}
    </div>
  );
}
