// Moves the focus over a grid of cards with the arrow keys.
export type GridMove = { focus: 'search' } | { focus: 'card'; index: number };

const STEPS: Readonly<Record<string, (columns: number) => number>> = {
  ArrowRight: () => 1,
  ArrowLeft: () => -1,
  ArrowDown: (columns) => columns,
  ArrowUp: (columns) => -columns,
};

/** Null for any other key. Above the first row lies the search field. */
export function resolveGridMove(key: string, index: number, cards: number, columns: number): GridMove | null {
  const step = Object.hasOwn(STEPS, key) ? STEPS[key]!(columns) : null;
  if (step === null) return null;
  const target = index + step;
  if (key === 'ArrowUp' && target < 0) return { focus: 'search' };
  return { focus: 'card', index: Math.min(cards - 1, Math.max(0, target)) };
}
