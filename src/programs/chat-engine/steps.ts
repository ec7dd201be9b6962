// All work on keys and groups goes one step at a time, so that no two ever build on the same state.
import { ignoreRefusal } from './engine-error';

const RETRY_MS = 2_000;

/** `round` is the work that nobody waits for. It answers whether another one should follow at once. */
export function createSteps(round: () => Promise<boolean>) {
  let last: Promise<unknown> = Promise.resolve();
  let isRoundDue = false;
  let retry: NodeJS.Timeout | undefined;

  function run<Result>(step: () => Result | Promise<Result>) {
    const result = last.then(step);
    last = result.catch(() => {});
    return result;
  }

  function askForRound() {
    if (isRoundDue) return;
    isRoundDue = true;
    clearTimeout(retry);
    run(async () => {
      isRoundDue = false;
      if (await round()) askForRound();
    }).catch((error) => {
      ignoreRefusal(error);
      retry = setTimeout(askForRound, RETRY_MS);
    });
  }

  return Object.freeze({ run, askForRound });
}
