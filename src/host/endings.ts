// A list of things to end: the subscriptions and timers that something has begun.
import type { Unsubscribe } from './api';

export function createEndings() {
  const ends: Unsubscribe[] = [];
  return Object.freeze({
    add: (...more: Unsubscribe[]) => void ends.push(...more),
    /** The list is empty afterwards, and can be filled again. */
    endAll() {
      for (const end of ends.splice(0)) end();
    },
  });
}
