// Lets the person stop a page that opens one dialog after the other. One for each page, for as long as it lives.
const MAX_SOURCES = 64;

export type PageDialogLimiter = ReturnType<typeof createPageDialogLimiter>;

export function createPageDialogLimiter() {
  const shown = new Map<string, number>();
  const blocked = new Set<string>();
  return Object.freeze({
    /** Null: the person wants no more dialogs from there. */
    next(source: string): { offersToStop: boolean } | null {
      if (blocked.has(source)) return null;
      const count = shown.get(source) ?? 0;
      if (count === 0 && shown.size >= MAX_SOURCES) shown.clear();
      shown.set(source, count + 1);
      return { offersToStop: count > 0 };
    },
    block: (source: string) => void blocked.add(source),
  });
}
