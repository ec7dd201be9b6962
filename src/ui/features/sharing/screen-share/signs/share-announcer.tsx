// Tells screen readers when a service begins to share, and when nothing is shared any more.
import { useEffect, useRef, useState } from 'react';
import type { ScreenShareView } from '../../../../../shared/sharing/screen-share';
import { shareServiceName } from '../screen-share-status';
import { useScreenShareTranslator } from '../screen-share-translator';

/**
 * Compares each new list of shares with the one before and puts the difference into a polite live
 * region, which stays mounted so that screen readers notice its text change.
 */
export function ShareAnnouncer({ shares }: { shares: readonly ScreenShareView[] }) {
  const { t } = useScreenShareTranslator();
  // Shares already running at mount count as known and are not announced.
  const known = useRef(shares);
  const [message, setMessage] = useState('');
  useEffect(() => {
    const before = known.current;
    // Stored before comparing, so a rerun for a new translator finds nothing new.
    known.current = shares;
    const begun = shares.find(({ shareId }) => !before.some((share) => share.shareId === shareId));
    if (begun) setMessage(t('banner.announceStarted', { service: shareServiceName(begun) }));
    else if (shares.length === 0 && before.length > 0) setMessage(t('banner.announceEnded'));
  }, [shares, t]);
  return (
    <div aria-live="polite" aria-atomic className="sr-only">
      {message}
    </div>
  );
}
