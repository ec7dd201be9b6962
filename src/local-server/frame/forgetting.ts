// Deletes a table's rows at their `forgetAt`, without a trace in the file. It wakes only when one is due.
import type { Unsubscribe } from '../../shared/base/event';
import type { Frame } from './frame';

export function createForgetting({ database, clock }: Frame, table: string) {
  let next: { atMs: number; cancel: Unsubscribe } | null = null;

  function sweep() {
    next = null;
    if (database.run(`DELETE FROM ${table} WHERE forgetAt <= ?`, clock.now()) > 0) database.settle();
    const { atMs } = database.get<{ atMs: number | null }>(`SELECT min(forgetAt) AS atMs FROM ${table}`)!;
    if (atMs !== null) expect(atMs);
  }

  function expect(atMs: number) {
    if (next && next.atMs <= atMs) return;
    next?.cancel();
    next = { atMs, cancel: clock.at(atMs, sweep) };
  }

  /** `expect` is told each new `forgetAt`. */
  return Object.freeze({ start: sweep, expect });
}
