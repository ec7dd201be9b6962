// Draws the few small shapes that the desktop shows outside our pages: dots, and an icon for when there is none.
// Pixels are blue, green, red, alpha, row by row from the top, not premultiplied.
import type { Bitmap } from '../../../host/api';

type Color = readonly [red: number, green: number, blue: number];
type Canvas = { width: number; height: number; pixels: Uint8Array };
type Point = { x: number; y: number };

export const UNREAD_RED: Color = [239, 68, 68];
export const SCREEN_SHARE_RED: Color = [220, 38, 38];
const WHITE: Color = [255, 255, 255];
const GRADIENT: { from: Color; to: Color } = { from: [139, 92, 246], to: [6, 182, 212] };
const OVERLAY_SIZE = 16;

/** How much of a pixel lies inside a shape, looked up at 16 points. */
function coverage(x: number, y: number, isInside: (point: Point) => boolean): number {
  let count = 0;
  for (let sample = 0; sample < 16; sample++) {
    const point = { x: x + ((sample % 4) + 0.5) / 4, y: y + (Math.floor(sample / 4) + 0.5) / 4 };
    if (isInside(point)) count++;
  }
  return count / 16;
}

function blend({ width, pixels }: Canvas, x: number, y: number, [red, green, blue]: Color, opacity: number) {
  if (opacity <= 0) return;
  const at = (y * width + x) * 4;
  const below = (pixels[at + 3]! / 255) * (1 - opacity);
  const total = opacity + below;
  for (const [channel, value] of [blue, green, red].entries()) {
    pixels[at + channel] = Math.round((value * opacity + pixels[at + channel]! * below) / total);
  }
  pixels[at + 3] = Math.round(total * 255);
}

function eachPixel({ width, height }: Canvas, visit: (x: number, y: number) => void) {
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) visit(x, y);
}

function fillCircle(canvas: Canvas, centre: Point, radius: number, color: Color) {
  const isInside = ({ x, y }: Point) => Math.hypot(x - centre.x, y - centre.y) <= radius;
  eachPixel(canvas, (x, y) => blend(canvas, x, y, color, coverage(x, y, isInside)));
}

function clearCircle(canvas: Canvas, centre: Point, radius: number) {
  eachPixel(canvas, (x, y) => {
    if (Math.hypot(x + 0.5 - centre.x, y + 0.5 - centre.y) > radius) return;
    const at = (y * canvas.width + x) * 4;
    canvas.pixels.fill(0, at, at + 4);
  });
}

const emptyCanvas = (side: number): Canvas => ({ width: side, height: side, pixels: new Uint8Array(side * side * 4) });
const toBitmap = (canvas: Canvas, scale = 1): Bitmap => ({ ...canvas, scale, alpha: 'straight' });

/** A red dot in the top right corner, with a clear ring around it. */
export function withUnreadDot({ width, height, pixels }: Canvas): Canvas {
  const canvas = { width, height, pixels: pixels.slice() };
  const side = Math.min(width, height);
  const radius = 0.22 * side;
  const centre = { x: width - radius - 0.02 * side, y: radius + 0.02 * side };
  clearCircle(canvas, centre, radius + Math.max(1, 0.06 * side));
  fillCircle(canvas, centre, radius, UNREAD_RED);
  return canvas;
}

/** For the corner of the taskbar button. */
export function drawOverlayDot(color: Color): Bitmap {
  const canvas = emptyCanvas(OVERLAY_SIZE);
  fillCircle(canvas, { x: OVERLAY_SIZE / 2, y: OVERLAY_SIZE / 2 }, 0.4 * OVERLAY_SIZE, color);
  return toBitmap(canvas);
}

/** A rounded tile with a white disc; `side` in device-independent pixels. */
export function fallbackIcon(side: number, scale = 1): Bitmap {
  const size = side * scale;
  const canvas = emptyCanvas(size);
  const corner = 0.22 * size;
  const clamp = (value: number) => Math.min(size - corner, Math.max(corner, value));
  const isInTile = ({ x, y }: Point) => Math.hypot(x - clamp(x), y - clamp(y)) <= corner;
  const { from, to } = GRADIENT;
  eachPixel(canvas, (x, y) => {
    const part = (x + y) / (2 * Math.max(1, size - 1));
    const mix = (channel: 0 | 1 | 2) => Math.round(from[channel] + (to[channel] - from[channel]) * part);
    blend(canvas, x, y, [mix(0), mix(1), mix(2)], coverage(x, y, isInTile));
  });
  fillCircle(canvas, { x: size / 2, y: 0.47 * size }, 0.26 * size, WHITE);
  return toBitmap(canvas, scale);
}
