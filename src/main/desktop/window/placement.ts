// Where the main window may stand. Its title bar must stay within reach, also after a display was unplugged, and it
// may lie across several displays when that is where the user put it.
//
// A work area is the part of a display that windows may use, without taskbar or dock.
import type { Point, Rectangle, Size } from '../../../host/api';

const MINIMUM_SIZE: Size = { width: 720, height: 540 };
const SMALLEST_SIDE = 200; // a display may be smaller than the minimum size
const DEFAULT_SIZE: Size = { width: 1280, height: 800 };
export const TITLE_BAR_HEIGHT = 40;
const TITLE_VISIBLE_MIN_AREA = 2_000;
const SPAN_MIN_AREA = 10_000; // a window that only touches a display does not lie on it
const SIDEBAR_CORNER_PX = 24;

export function intersectionArea(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return width > 0 && height > 0 ? width * height : 0;
}

/** The left and the top edge belong to the rectangle, the others do not. */
export function containsPoint({ x, y, width, height }: Rectangle, point: Point): boolean {
  return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;
}

export const sameRect = (a: Rectangle, b: Rectangle) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high));

export function effectiveMinSize(workArea: Size): Size {
  const fit = (wanted: number, available: number) =>
    Number.isFinite(available) ? Math.max(SMALLEST_SIDE, Math.min(wanted, Math.floor(available))) : wanted;
  return { width: fit(MINIMUM_SIZE.width, workArea.width), height: fit(MINIMUM_SIZE.height, workArea.height) };
}

export function titleBarVisible(window: Rectangle, workAreas: readonly Rectangle[]): boolean {
  const width = Math.max(Math.round(window.width), MINIMUM_SIZE.width);
  const titleBar = { x: window.x, y: window.y, width, height: TITLE_BAR_HEIGHT };
  return workAreas.some((area) => intersectionArea(titleBar, area) >= TITLE_VISIBLE_MIN_AREA);
}

/** Null when the window lies on one display, or would have a corner where there is no display. */
export function spannedBounds(window: Rectangle, workAreas: readonly Rectangle[], best: Rectangle): Rectangle | null {
  const parts = workAreas.filter((area) => intersectionArea(window, area) >= SPAN_MIN_AREA);
  if (parts.length < 2) return null;
  const left = Math.min(...parts.map(({ x }) => x));
  const top = Math.min(...parts.map(({ y }) => y));
  const right = Math.max(...parts.map(({ x, width }) => x + width));
  const bottom = Math.max(...parts.map(({ y, height }) => y + height));

  const minimum = effectiveMinSize(best);
  const width = Math.min(Math.max(minimum.width, window.width), right - left);
  const height = Math.min(Math.max(minimum.height, window.height), bottom - top);
  const x = Math.round(clamp(window.x, left, right - width));
  const y = Math.round(clamp(window.y, top, bottom - height));

  const spanned = { x, y, width, height };
  const sidebarCorner = { x: x + SIDEBAR_CORNER_PX, y: y + height - SIDEBAR_CORNER_PX };
  const isUsable = titleBarVisible(spanned, workAreas) && workAreas.some((area) => containsPoint(area, sidebarCorner));
  return isUsable ? spanned : null;
}

/** Where the window opens. A rectangle that already fits comes back unchanged. */
export function fitBounds(
  stored: Rectangle | null,
  workAreas: readonly Rectangle[],
  primaryWorkArea: Rectangle,
): Rectangle {
  if (stored === null) return fitInto(centerIn(DEFAULT_SIZE, primaryWorkArea), primaryWorkArea);
  const best = findLargestOverlap(stored, workAreas) ?? primaryWorkArea;
  return spannedBounds(stored, workAreas, best) ?? fitInto(stored, best);
}

/** Null when the window can stay where it is. */
export function refitBounds(
  current: Rectangle,
  workAreas: readonly Rectangle[],
  primaryWorkArea: Rectangle,
): Rectangle | null {
  const fitted = fitBounds(current, workAreas, primaryWorkArea);
  return sameRect(fitted, current) ? null : fitted;
}

export function findLargestOverlap(window: Rectangle, workAreas: readonly Rectangle[]): Rectangle | null {
  let best: { area: Rectangle; overlap: number } | null = null;
  for (const area of workAreas) {
    const overlap = intersectionArea(window, area);
    if (overlap > (best?.overlap ?? 0)) best = { area, overlap };
  }
  return best?.area ?? null;
}

export function centerIn(size: Size, area: Rectangle): Rectangle {
  const x = Math.round(area.x + (area.width - size.width) / 2);
  const y = Math.round(area.y + (area.height - size.height) / 2);
  return { x, y, ...size };
}

function fitInto(window: Rectangle, area: Rectangle): Rectangle {
  const minimum = effectiveMinSize(area);
  const width = Math.max(minimum.width, Math.min(window.width, area.width));
  const height = Math.max(minimum.height, Math.min(window.height, area.height));
  return {
    x: Math.max(area.x, Math.min(window.x, area.x + area.width - width)),
    y: Math.max(area.y, Math.min(window.y, area.y + area.height - height)),
    width,
    height,
  };
}
