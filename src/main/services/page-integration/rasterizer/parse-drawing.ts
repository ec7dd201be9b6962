// Checks what the rasterizer's page answers: that page has just read a stranger's picture.
import type { Bitmap } from '../../../../host/api';
import { isRecord } from '../../../../shared/base/identifiers';
import type { DrawingFrame } from './drawing-script';

/** Null: there is nothing to see in the picture, or it could not be read. */
export function parseDrawing(raw: unknown, frames: readonly DrawingFrame[]): Bitmap[] | null {
  if (raw === null) return null;
  if (!Array.isArray(raw) || raw.length !== frames.length) throw new Error('bentuk hasil rasterisasi tidak sah');
  const bitmaps = frames.map((frame, index) => parseBitmap(raw[index], frame));
  return bitmaps.every(hasVisiblePixel) ? bitmaps : null;
}

function parseBitmap(raw: unknown, { side, scale, shape }: DrawingFrame): Bitmap {
  const { width, height, pixels: text } = isRecord(raw) ? raw : {};
  const isWanted = (length: unknown): length is number =>
    Number.isInteger(length) && (shape === 'square' ? length === side : Number(length) >= 1 && Number(length) <= side);
  if (!isWanted(width) || !isWanted(height)) throw new Error('dimensi hasil rasterisasi di luar target');
  const pixels = typeof text === 'string' ? Buffer.from(text, 'base64') : null;
  if (pixels?.length !== width * height * 4) throw new Error('panjang hasil rasterisasi tidak sah');
  return { width, height, scale, pixels, alpha: 'straight' };
}

function hasVisiblePixel({ pixels }: Bitmap): boolean {
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha] !== 0) return true;
  return false;
}
