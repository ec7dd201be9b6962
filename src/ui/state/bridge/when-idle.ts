// Runs what can wait until the page has drawn itself and has nothing else to do. Answers the function that calls it off.
const LONGEST_WAIT_MS = 3_000;
const WITHOUT_NOTICE_MS = 1_200;

export function whenIdle(run: () => void): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(run, WITHOUT_NOTICE_MS);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(run, { timeout: LONGEST_WAIT_MS });
  return () => cancelIdleCallback(request);
}
