// By which parts of the window the person can drag it. No page hears of a click there.
import type { Point, Rectangle } from '../../api';

export type DragRegions = {
  drag: readonly Rectangle[];
  /** Holes in the others. */
  noDrag: readonly Rectangle[];
};

const isInside = ({ x, y, width, height }: Rectangle, point: Point) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;

export const isDragged = ({ drag, noDrag }: DragRegions, point: Point) =>
  drag.some((place) => isInside(place, point)) && !noDrag.some((place) => isInside(place, point));

/** From the pixels of a page to those of the screen. */
export function scaleRegions({ drag, noDrag }: DragRegions, scale: number): DragRegions {
  const toScreen = ({ x, y, width, height }: Rectangle) => ({
    x: x * scale,
    y: y * scale,
    width: width * scale,
    height: height * scale,
  });
  return { drag: drag.map(toScreen), noDrag: noDrag.map(toScreen) };
}
