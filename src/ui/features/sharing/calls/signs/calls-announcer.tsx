// Tells screen readers of each new call, also in the service on screen.
import { useEffect, useRef, useState } from 'react';
import type { CallView } from '../../../../../shared/sharing/call-status';
import { useCallsTranslator } from '../calls-translator';
import { callAnnouncement, isRinging } from './ringing-calls';

/**
 * Speaks newly ringing calls through a polite live region that is hidden from sight. After a
 * render the effect compares the ringing ids with those of the render before and puts the text for
 * a new one into state, which fills the region.
 */
export function CallsAnnouncer({ calls }: { calls: readonly CallView[] }) {
  const translator = useCallsTranslator();
  const ringing = calls.filter(isRinging);
  // Calls that already ring at mount count as known and are not announced.
  const known = useRef(ringing);
  const [message, setMessage] = useState('');
  useEffect(() => {
    const news = ringing.find(({ id }) => !known.current.some((before) => before.id === id));
    // The effect has no dependency list, so without this update the same call would be news again
    // after the next render.
    known.current = ringing;
    if (news) setMessage(callAnnouncement(translator, news));
  });
  return (
    <div aria-live="polite" aria-atomic className="sr-only">
      {message}
    </div>
  );
}
