/** Runs each of them, also after one has failed; the host tells the core of the first fault. */
export function runAll(steps: ReadonlyArray<() => void>) {
  const faults: unknown[] = [];
  for (const step of steps) {
    try {
      step();
    } catch (fault) {
      faults.push(fault);
    }
  }
  if (faults.length > 0) throw faults[0];
}
