// Turns a place in the UI page into a place in the window: the page counts in its own pixels, which its zoom scales.
import type { Rectangle, Size } from '../../../../host/api';

/** Null when nothing of the rectangle lies in the window. */
export function toViewBounds(inPage: Rectangle, pageZoom: number, windowContent: Size): Rectangle | null {
  const zoom = Number.isFinite(pageZoom) && pageZoom > 0 ? pageZoom : 1;
  const x = Math.max(0, Math.round(inPage.x * zoom));
  const y = Math.max(0, Math.round(inPage.y * zoom));
  const width = Math.min(windowContent.width, Math.round((inPage.x + inPage.width) * zoom)) - x;
  const height = Math.min(windowContent.height, Math.round((inPage.y + inPage.height) * zoom)) - y;
  return width >= 1 && height >= 1 ? { x, y, width, height } : null;
}
