// Carries out jobs in the order in which they came. A job that has nothing to wait for runs at once.
import type { ReportError } from '../../events';

export type SerialQueue = { push(job: () => void | Promise<void>): void };

export function createSerialQueue(report: ReportError): SerialQueue {
  const waiting: Array<() => void | Promise<void>> = [];
  let isBusy = false;

  function next() {
    while (!isBusy) {
      const job = waiting.shift();
      if (!job) return;
      isBusy = true;
      try {
        const rest = job();
        if (rest) {
          rest.catch(report).finally(() => {
            isBusy = false;
            next();
          });
          return;
        }
      } catch (error) {
        report(error);
      }
      isBusy = false;
    }
  }

  return {
    push(job) {
      waiting.push(job);
      next();
    },
  };
}
