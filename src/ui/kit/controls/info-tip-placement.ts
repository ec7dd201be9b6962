// Where the bubble of an info tip goes: below its button, or above it when there is only room there.
export type Box = { left: number; top: number; right: number; bottom: number };

const EDGE = 12;
const GAP = 6;
const WIDTH = { min: 160, max: 320 };

export const resolveInfoTipWidth = (bounds: Box): number =>
  Math.max(WIDTH.min, Math.min(WIDTH.max, bounds.right - bounds.left - 2 * EDGE));

/** All in window coordinates. */
export function resolveInfoTipPlace(button: Box, bubble: { width: number; height: number }, bounds: Box) {
  const below = button.bottom + GAP;
  const above = button.top - GAP - bubble.height;
  const isBelow = below + bubble.height <= bounds.bottom - EDGE || above < bounds.top + EDGE;
  const left = Math.max(bounds.left + EDGE, Math.min(button.left - 4, bounds.right - bubble.width - EDGE));
  return { side: isBelow ? 'bottom' : 'top', left, top: isBelow ? below : above } as const;
}
