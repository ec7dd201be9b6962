// Runs a piece of work whose failure must not stop the caller.

/** Answers what `work` answers. When it throws, `recover` gets the error and answers in its place. */
export function attempt<Result, Instead>(work: () => Result, recover: (error: unknown) => Instead): Result | Instead {
  try {
    return work();
  } catch (error) {
    return recover(error);
  }
}

/** For work that may fail at once or later. */
export const attemptAsync = <Result, Instead>(
  work: () => Result | Promise<Result>,
  recover: (error: unknown) => Instead,
) => (async () => work())().catch(recover);
