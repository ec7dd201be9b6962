// Runs steps that must not overlap, each after the one before it, however that ended.
import { attemptAsync } from '../../../shared/base/attempt';

export type StepChain = ReturnType<typeof createStepChain>;

export function createStepChain() {
  let last: Promise<unknown> = Promise.resolve();
  return Object.freeze({
    run<Result>(step: () => Result | Promise<Result>): Promise<Result> {
      const running = last.then(step);
      last = attemptAsync(
        () => running,
        () => {},
      );
      return running;
    },
  });
}
