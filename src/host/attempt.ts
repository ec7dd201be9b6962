// Runs a piece of work whose failure must not stop the caller.

/** Answers what `work` answers. When it throws, `recover` gets the error and answers in its place. */
export function attempt<Result, Instead>(work: () => Result, recover: (error: unknown) => Instead): Result | Instead {
  try {
    return work();
  } catch (error) {
    return recover(error);
  }
}
