// Lets what nobody waits for come after the window's first frame, or a little later when there is none.
import type { Window } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Timers } from '../../base/timing/timers';

const AT_THE_LATEST_MS = 2_500;

/** Once. The answer calls it off. */
export function afterFirstPaint(
  window: Pick<Window, 'onReadyToShow'>,
  { after }: Timers,
  run: () => void,
): Unsubscribe {
  const ends: Unsubscribe[] = [];
  const end = () => {
    for (const one of ends.splice(0)) one();
  };
  const runOnce = () => {
    end();
    run();
  };
  ends.push(
    window.onReadyToShow(() => ends.push(after(0, runOnce))), // the frame comes in the same turn
    after(AT_THE_LATEST_MS, runOnce),
  );
  return end;
}
