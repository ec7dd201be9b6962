// A list of things to end: the subscriptions and timers that something has begun.
import type { Unsubscribe } from './event';

export function createEndings(first: readonly Unsubscribe[] = []) {
  const ends = [...first];
  return Object.freeze({
    add: (...more: Unsubscribe[]) => void ends.push(...more),
    /** In the order in which they were added. The list is empty afterwards, and can be filled again. */
    endAll() {
      for (const end of ends.splice(0)) end();
    },
  });
}
