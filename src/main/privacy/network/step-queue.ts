// Runs steps one after the other. A step that fails tells only its own caller.
export type Enqueue = <Result>(step: () => Result | Promise<Result>) => Promise<Result>;

export function createStepQueue(): Enqueue {
  let tail: Promise<unknown> = Promise.resolve();
  return (step) => {
    const result = tail.then(step);
    tail = result.catch(() => {});
    return result;
  };
}
