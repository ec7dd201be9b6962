// Automation leases: each keeps a service awake until it is given back, or lapses by itself when that was forgotten.
import { LIMITS } from '../../../../shared/base/identifiers';

export const LEASE_TTL_MS = LIMITS.commandTimeoutMs + 30_000;

export type LeaseTable = ReturnType<typeof createLeaseTable>;

export function createLeaseTable() {
  /** When each lease lapses, the first first. */
  const ends = new Map<string, readonly number[]>();

  function store(id: string, times: readonly number[]) {
    if (times.length > 0) ends.set(id, times);
    else ends.delete(id);
  }

  function valid(id: string, now: number): readonly number[] {
    const times = ends.get(id) ?? [];
    const left = times.filter((end) => end > now);
    if (left.length < times.length) store(id, left);
    return left;
  }

  return Object.freeze({
    acquire(id: string, now: number, lifetimeMs = LEASE_TTL_MS) {
      store(
        id,
        [...(ends.get(id) ?? []), now + lifetimeMs].sort((a, b) => a - b),
      );
    },
    /** Gives back the one that lapses first; false when there is none. */
    release(id: string): boolean {
      const [first, ...rest] = ends.get(id) ?? [];
      if (first === undefined) return false;
      store(id, rest);
      return true;
    },
    count: (id: string, now: number) => valid(id, now).length,
    isHeld: (id: string, now: number) => valid(id, now).length > 0,
    clear: (id: string) => void ends.delete(id),
    /** The services that lost a lease. */
    prune: (now: number) => [...ends].filter(([id, times]) => valid(id, now).length < times.length).map(([id]) => id),
  });
}
