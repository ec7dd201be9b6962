// Takes the control from a viewer, or gives it back, without ending the session.

import { Pause, Play } from 'lucide-react';
import type { LiveViewSessionInfo } from '../../../../shared/sharing/live-view-status';
import { Button } from '../../../kit/controls/button';
import { Spinner } from '../../../kit/controls/spinner';
import { useRunning } from '../../../kit/controls/use-running';
import { pauseLiveViewRemote } from './live-view-actions';
import { isControlSession } from './live-view-store';
import { getLiveViewTranslator, useLiveViewTranslator } from './live-view-translator';
import { toastFailure } from './result-texts';

/**
 * Pauses or resumes the remote control of sessions, by a button for one session or by a call for
 * several. The button turns the session's own remotePaused around and leaves the request to
 * pauseLiveViewSessions, which reports a failure as a toast. It keeps no paused state itself: its
 * label and icon change when a new status brings a changed session.
 */
export type PausePlace = 'shell' | 'lock' | 'settings';

export async function pauseLiveViewSessions(sessions: readonly LiveViewSessionInfo[], isPaused: boolean) {
  // The requests run side by side. A failed one resolves to a result instead of rejecting, so the
  // others are still waited for.
  const results = await Promise.all(sessions.map(({ sid }) => pauseLiveViewRemote(sid, isPaused)));
  // Several failures give one toast, with the reason of the first in the order of the sessions.
  const failure = results.find((result) => !result.ok);
  if (failure) toastFailure(getLiveViewTranslator().t(isPaused ? 'pause.failed' : 'pause.resumeFailed'), failure);
}

export function LiveViewPauseButton({ session, place }: { session: LiveViewSessionInfo; place: PausePlace }) {
  const { t } = useLiveViewTranslator();
  const [running, run] = useRunning<'pause'>();
  const isPaused = session.remotePaused;
  // Whoever stands before the lock may take the control away, but not grant it.
  if (!isControlSession(session) || (place === 'lock' && isPaused)) return null;
  const label = t(isPaused ? 'pause.resumeLabel' : 'pause.pauseLabel', { service: session.serviceName });
  const Icon = isPaused ? Play : Pause;
  return (
    <Button
      variant={isPaused ? 'primary' : 'secondary'}
      size={place === 'settings' ? 'sm' : 'xs'}
      aria-label={label}
      title={label}
      disabled={running !== null}
      onClick={() => void run('pause', () => pauseLiveViewSessions([session], !isPaused))}
    >
      {running ? <Spinner /> : <Icon aria-hidden />}
      <span className={place === 'settings' ? undefined : 'max-[1100px]:hidden'}>
        {t(isPaused ? 'pause.resume' : 'pause.pause')}
      </span>
    </Button>
  );
}
