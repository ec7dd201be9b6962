// Pictures without a decoder: the bytes are kept as they came, sizes are read from the PNG's header.
import type { Bitmap, Image, Images, Size } from '../../host/api';

const PNG_SIGNATURE = [0x89, 0x50, 0x4e, 0x47];

function pngSize(bytes: Uint8Array): Size {
  // A missing byte reads as undefined and differs from the signature, so input that is too short
  // gives 0 by 0. The 24 covers the last byte read: width sits in bytes 16 to 19, height in 20 to
  // 23.
  if (PNG_SIGNATURE.some((byte, index) => bytes[index] !== byte) || bytes.length < 24) return { width: 0, height: 0 };
  // The bytes may be a view into a larger buffer; without the offset the header would be read from
  // that buffer's start.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return { width: view.getUint32(16), height: view.getUint32(20) };
}

export function createMemoryImage(bitmaps: readonly Bitmap[], png: Uint8Array = new Uint8Array()): Image {
  const at = (scale = 1) => bitmaps.find((bitmap) => bitmap.scale === scale) ?? bitmaps[0];
  return Object.freeze({
    isEmpty: bitmaps.every((bitmap) => bitmap.width * bitmap.height === 0),
    scales: bitmaps.map((bitmap) => bitmap.scale),
    size(scale?: number) {
      const { width = 0, height = 0 } = at(scale) ?? {};
      return { width, height };
    },
    pixels: (scale?: number) => at(scale)?.pixels ?? new Uint8Array(),
    toPng: () => png,
    resize({ width, height }: { width: number; height?: number }) {
      const from = at();
      if (!from) return createMemoryImage([]);
      // Keeps the proportions when no height is given: 200 by 100 resized to width 50 gives
      // round(100 * 50 / 200) = 25. The max avoids dividing by a zero width.
      const newHeight = height ?? Math.round((from.height * width) / Math.max(1, from.width));
      const pixels = new Uint8Array(width * newHeight * 4);
      return createMemoryImage([{ ...from, width, height: newHeight, pixels }], png);
    },
    setTemplate() {},
  });
}

export const memoryImages: Images = Object.freeze({
  fromPng(bytes: Uint8Array, scale = 1) {
    const size = pngSize(bytes);
    const bitmap: Bitmap = { ...size, scale, pixels: new Uint8Array(size.width * size.height * 4), alpha: 'straight' };
    // No width means no bitmap, and `every` on an empty list makes such a picture report isEmpty.
    return createMemoryImage(size.width > 0 ? [bitmap] : [], bytes);
  },
  fromPixels: (bitmaps: readonly Bitmap[]) => createMemoryImage(bitmaps),
});
