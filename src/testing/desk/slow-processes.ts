// Makes a quick computer slow for one application: its processes stand still most of the time, in short turns.
import { readdirSync, readFileSync } from 'node:fs';

const TURN_MS = 20;
const TURNS_AT_REST = 3; // of four

/** With all that it has started. Answers the function that ends it. */
export function slowDown(processId: number): () => void {
  let turn = 0;
  const signalAll = (signal: NodeJS.Signals) => {
    for (const id of withDescendants(processId)) {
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

/** The process and all that have come from it. */
export function withDescendants(root: number): Set<number> {
  const found = new Set([root]);
  const parents = readdirSync('/proc').flatMap((name) => {
    if (!/^\d+$/.test(name)) return [];
    try {
      const stat = readFileSync(`/proc/${name}/stat`, 'latin1');
      return [[Number(name), Number(stat.slice(stat.lastIndexOf(')') + 4).split(' ', 1)[0])] as const];
    } catch {
      return []; // it has just ended
    }
  });
  for (let before = 0; before < found.size; ) {
    before = found.size;
    for (const [id, parent] of parents) if (found.has(parent)) found.add(id);
  }
  return found;
}
