// Runs a piece of work whose failure must not stop the caller.

/** Answers what `work` answers. When it throws, `recover` gets the error and answers in its place. */
export function attempt<Result, Instead>(work: () => Result, recover: (error: unknown) => Instead): Result | Instead {
  try {
    return work();
  } catch (error) {
    return recover(error);
  }
}

/** Takes every step, whatever becomes of the others, and then throws the first failure. */
export async function attemptAll(steps: ReadonlyArray<() => unknown>): Promise<void> {
  const failures: unknown[] = [];
  for (const step of steps) await attemptAsync(step, (error) => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

/** For work that may fail at once or later. */
export const attemptAsync = <Result, Instead>(
  work: () => Result | Promise<Result>,
  recover: (error: unknown) => Instead,
) => (async () => work())().catch(recover);
