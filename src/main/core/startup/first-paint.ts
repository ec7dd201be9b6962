// Lets what nobody waits for come after the window's first frame, or a little later when there is none.
import type { Window } from '../../../host/api';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Timers } from '../../base/timing/timers';

const RESTORE_FALLBACK_MS = 2_500;

/** Once. The answer calls it off. */
export function afterFirstPaint(
  window: Pick<Window, 'onReadyToShow'>,
  { after }: Timers,
  run: () => void,
): Unsubscribe {
  const ends = createEndings();
  const end = ends.endAll;
  const runOnce = () => {
    end();
    run();
  };
  ends.add(
    window.onReadyToShow(() => ends.add(after(0, runOnce))), // the frame comes in the same turn
    after(RESTORE_FALLBACK_MS, runOnce),
  );
  return end;
}
