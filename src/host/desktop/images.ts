// Pictures outside pages: icons, notifications, thumbnails. Kept as raw bitmaps, one for each scale.
import { PNG } from 'pngjs';
import type { Bitmap, Image, Images, Size } from '../api';
import { resample } from './resample';

type Straight = Omit<Bitmap, 'alpha'>; // blue, green, red, alpha; not premultiplied

/** A few kilobytes of PNG can ask for gigabytes of pixels; no screen is larger than this. */
const MAX_PIXELS = 64 * 1024 * 1024;

export function createImages(): Images {
  return Object.freeze({
    fromPng(bytes: Uint8Array, scale = 1) {
      const bitmap = decodePng(bytes, scale);
      return createImage(bitmap ? [bitmap] : []);
    },
    fromPixels: (bitmaps: readonly Bitmap[]) => createImage(bitmaps.map(toStraight)),
  });
}

function createImage(bitmaps: readonly Straight[]): Image {
  const sorted = [...bitmaps].sort((one, other) => one.scale - other.scale);
  const scales = Object.freeze(sorted.map(({ scale }) => scale));
  /** The asked scale, else the next sharper one, else the sharpest. */
  const at = (wanted: number) => sorted.find(({ scale }) => scale >= wanted) ?? sorted.at(-1);
  const sizeOf = (bitmap: Straight | undefined): Size => ({
    width: bitmap ? Math.round(bitmap.width / bitmap.scale) : 0,
    height: bitmap ? Math.round(bitmap.height / bitmap.scale) : 0,
  });

  return Object.freeze({
    isEmpty: sorted.length === 0,
    scales,
    /** As it is drawn: the bitmap of scale 2 has twice as many pixels on each side. */
    size: (scale = 1) => sizeOf(at(scale)),
    pixels: (scale = 1) => at(scale)?.pixels.slice() ?? new Uint8Array(0),
    toPng(scale = 1) {
      const bitmap = at(scale);
      if (!bitmap) return new Uint8Array(0);
      const png = new PNG({ width: bitmap.width, height: bitmap.height });
      png.data = Buffer.from(swapRedAndBlue(bitmap.pixels));
      return new Uint8Array(PNG.sync.write(png));
    },
    resize({ width, height }: { width: number; height?: number }) {
      const largest = sorted.at(-1);
      if (!largest) return createImage([]);
      const newWidth = Math.max(1, Math.round(width));
      const newHeight = Math.max(1, Math.round(height ?? (newWidth * largest.height) / largest.width));
      return createImage([{ ...resample(largest, newWidth, newHeight), scale: 1 }]);
    },
    setTemplate() {}, // only macOS tints menu-bar pictures
  });
}

function decodePng(bytes: Uint8Array, scale: number): Straight | null {
  if (bytes.length < 24) return null;
  const header = new DataView(bytes.buffer, bytes.byteOffset);
  if (header.getUint32(16) * header.getUint32(20) > MAX_PIXELS) return null;
  try {
    const { width, height, data } = PNG.sync.read(Buffer.from(bytes));
    return { width, height, scale, pixels: swapRedAndBlue(data) };
  } catch {
    return null; // no picture: the image is empty
  }
}

function toStraight({ width, height, scale, pixels, alpha }: Bitmap): Straight {
  if (width < 1 || height < 1 || pixels.length !== width * height * 4) {
    throw new Error(`A bitmap of ${width} x ${height} cannot have ${pixels.length} bytes`);
  }
  const straight = pixels.slice();
  if (alpha === 'premultiplied') {
    for (let at = 0; at < straight.length; at += 4) {
      const opacity = straight[at + 3]!;
      if (opacity === 0 || opacity === 255) continue;
      for (let channel = at; channel < at + 3; channel++) {
        straight[channel] = Math.min(255, Math.round((straight[channel]! * 255) / opacity));
      }
    }
  }
  return { width, height, scale, pixels: straight };
}

/** Between our order and that of the picture formats. */
export function swapRedAndBlue(pixels: Uint8Array): Uint8Array {
  const swapped = new Uint8Array(pixels);
  for (let at = 0; at < swapped.length; at += 4) {
    swapped[at] = pixels[at + 2]!;
    swapped[at + 2] = pixels[at]!;
  }
  return swapped;
}
