// Makes a quick computer slow for one application: its processes stand still most of the time, in short turns.
import { processTree } from '../bench/processes';

const TURN_MS = 20;
const TURNS_AT_REST = 3; // of four

/** With all that it has started. Answers the function that ends it. */
export function slowDown(processId: number): () => void {
  let turn = 0;
  const signalAll = (signal: NodeJS.Signals) => {
    for (const id of processTree(processId)) {
      try {
        process.kill(id, signal);
      } catch {} // it has just ended
    }
  };
  const timer = setInterval(() => {
    turn = (turn + 1) % (TURNS_AT_REST + 1);
    if (turn === 0) signalAll('SIGCONT');
    else if (turn === 1) signalAll('SIGSTOP');
  }, TURN_MS);
  return () => {
    clearInterval(timer);
    signalAll('SIGCONT');
  };
}
