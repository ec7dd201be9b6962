// Lets features keep a service from falling asleep by itself, such as during a call.
import type { BackgroundThrottling } from '../focus/background-throttling';
import type { ViewsDeps } from '../views-deps';
import type { HoldTable } from './hold-table';

export type AwakeHoldsDeps = {
  application: Pick<ViewsDeps, 'registry'>;
  holds: HoldTable;
  throttling: Pick<BackgroundThrottling, 'update'>;
};

export const createAwakeHolds =
  ({ application, holds, throttling }: AwakeHoldsDeps) =>
  /** The answer ends the hold; it works once. */
  (id: string, reason: string): (() => void) => {
    if (!application.registry.get(id)) return () => {};
    const release = holds.acquire(id, reason);
    throttling.update();
    return () => {
      release();
      throttling.update();
    };
  };
