// Where a service's view lies in the main window.
import type { Rectangle, Size } from '../../../host/api';

/** The UI page reports its rectangle in its own pixels; its zoom turns them into the window's. Null: nothing is left. */
export function resolveViewArea(wanted: Rectangle | null, uiZoom: number, content: Size): Rectangle | null {
  if (!wanted) return null;
  const zoom = Number.isFinite(uiZoom) && uiZoom > 0 ? uiZoom : 1;
  const left = Math.max(0, Math.round(wanted.x * zoom));
  const top = Math.max(0, Math.round(wanted.y * zoom));
  const right = Math.min(content.width, Math.round((wanted.x + wanted.width) * zoom));
  const bottom = Math.min(content.height, Math.round((wanted.y + wanted.height) * zoom));
  const isEmpty = !(right - left >= 1 && bottom - top >= 1);
  return isEmpty ? null : { x: left, y: top, width: right - left, height: bottom - top };
}

export const sameRectangle = (a: Rectangle, b: Rectangle) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
