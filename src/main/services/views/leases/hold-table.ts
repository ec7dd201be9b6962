// Holds on services: features that watch a page, and people who do so from elsewhere, keep it awake until they let go.
export type HoldTable = ReturnType<typeof createHoldTable>;

export function createHoldTable() {
  const holds = new Map<string, Set<{ reason: string }>>();

  return Object.freeze({
    /** The answer ends the hold; calling it again, or after `clear`, does nothing. */
    acquire(id: string, reason: string): () => void {
      const own = holds.get(id) ?? new Set();
      const hold = { reason };
      holds.set(id, own.add(hold));
      return () => {
        own.delete(hold);
        if (own.size === 0 && holds.get(id) === own) holds.delete(id);
      };
    },
    count: (id: string) => holds.get(id)?.size ?? 0,
    isHeld: (id: string) => holds.has(id),
    isAnyHeld: () => holds.size > 0,
    /** How many holds each reason has. */
    reasons(id: string): Readonly<Record<string, number>> {
      const counts: Record<string, number> = {};
      for (const { reason } of holds.get(id) ?? []) counts[reason] = (counts[reason] ?? 0) + 1;
      return counts;
    },
    clear: (id: string) => void holds.delete(id),
  });
}
