// Where a tooltip goes: beside its control, on the other side where there is no room, and never past the window's edge.
export type Side = 'top' | 'right' | 'bottom' | 'left';
export type Align = 'start' | 'center' | 'end';
type Size = { width: number; height: number };
type Box = { left: number; top: number; right: number; bottom: number };
/**
 * `side` is a preference that gives way where there is no room; `gap` is the distance between
 * control and bubble.
 */
export type Wish = { side: Side; align: Align; gap: number };

const EDGE = 8;
const SHARES = { start: 0, center: 0.5, end: 1 } as const;
/**
 * The outer `max` wins: a bubble larger than the room starts at EDGE and runs over the far end.
 * With a room of 300 and a size of 100, a start of 250 becomes 192.
 */
const within = (start: number, size: number, room: number) => Math.max(EDGE, Math.min(start, room - size - EDGE));

/** Along one axis: before the control or behind it. */
function beside(isBefore: boolean, [start, end]: [number, number], size: number, room: number, gap: number): number {
  const before = start - gap - size;
  const behind = end + gap;
  const fitsBefore = before >= EDGE;
  const fitsBehind = behind + size <= room - EDGE;
  // If both sides fit, or neither does, the wished one is taken; the other is used only when it
  // alone fits.
  return (isBefore ? fitsBefore || !fitsBehind : fitsBefore && !fitsBehind) ? before : behind;
}

/**
 * All measures share the window's top left corner as origin, and the result is the bubble's own
 * top left corner.
 */
export function resolveTooltipPlace(control: Box, bubble: Size, window: Size, { side, align, gap }: Wish) {
  const { left, top, right, bottom } = control;
  const share = SHARES[align];
  if (side === 'left' || side === 'right') {
    // For a control from 100 to 120 and a bubble 40 high, 'center' gives 100 + (20 - 40) * 0.5 =
    // 90, and 'end' gives 80.
    const y = top + (bottom - top - bubble.height) * share;
    return {
      left: within(beside(side === 'left', [left, right], bubble.width, window.width, gap), bubble.width, window.width),
      top: within(y, bubble.height, window.height),
    };
  }
  const x = left + (right - left - bubble.width) * share;
  return {
    left: within(x, bubble.width, window.width),
    top: within(beside(side === 'top', [top, bottom], bubble.height, window.height, gap), bubble.height, window.height),
  };
}
