// Tells, once, that a captured track has ended or has given no pictures for long.
import { LIVE_VIEW_LIMITS } from '../../../../shared/sharing/live-view-limits';
import type { PageTimers } from '../environment';

/** The answer ends the watch. `onLost` is never called from within this call. */
export function createTrackWatchdog(
  track: MediaStreamTrack,
  onLost: (cause: 'ended' | 'muted') => void,
  timers: PageTimers,
) {
  const watching = new AbortController();
  const { signal } = watching;
  let cancelTimer = () => {};

  function stop() {
    watching.abort();
    cancelTimer();
  }
  function lose(cause: 'ended' | 'muted') {
    if (signal.aborted) return;
    stop();
    onLost(cause);
  }
  function noteMuting() {
    cancelTimer();
    if (track.muted) cancelTimer = timers.after(LIVE_VIEW_LIMITS.trackWatchdogMs, () => lose('muted'));
  }

  track.addEventListener('ended', () => lose('ended'), { signal });
  for (const event of ['mute', 'unmute']) track.addEventListener(event, noteMuting, { signal });
  if (track.readyState === 'ended') queueMicrotask(() => lose('ended'));
  noteMuting();
  return stop;
}
