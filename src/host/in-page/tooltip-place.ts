// Where a tooltip goes: beside its control, on the other side where there is no room, and never past the window's edge.
import type { WireRectangle } from './page-wire';

export type TooltipWish = {
  control: WireRectangle;
  side: 'top' | 'right' | 'bottom' | 'left';
  align: 'start' | 'center' | 'end';
  /** Between the control and the tooltip. */
  gap: number;
};
type Size = Pick<WireRectangle, 'width' | 'height'>;

const EDGE = 8;
const SHARES = { start: 0, center: 0.5, end: 1 } as const;
const within = (start: number, size: number, room: number) => Math.max(EDGE, Math.min(start, room - size - EDGE));

/** Along one axis: before the control or behind it. */
function beside(isBefore: boolean, start: number, length: number, size: number, room: number, gap: number): number {
  const before = start - gap - size;
  const behind = start + length + gap;
  const fitsBefore = before >= EDGE;
  const fitsBehind = behind + size <= room - EDGE;
  return (isBefore ? fitsBefore || !fitsBehind : fitsBefore && !fitsBehind) ? before : behind;
}

export function resolveTooltipPlace({ control, side, align, gap }: TooltipWish, own: Size, window: Size) {
  const { x, y, width, height } = control;
  const share = SHARES[align];
  if (side === 'left' || side === 'right') {
    return {
      left: within(beside(side === 'left', x, width, own.width, window.width, gap), own.width, window.width),
      top: within(y + (height - own.height) * share, own.height, window.height),
    };
  }
  return {
    left: within(x + (width - own.width) * share, own.width, window.width),
    top: within(beside(side === 'top', y, height, own.height, window.height, gap), own.height, window.height),
  };
}
