// Turns a picked image into the icon that a service's record can hold: an SVG as it is, anything else as a square picture.
import { is } from 'valibot';
import { IconDataUrlSchema, MAX_SYNCED_ICON_CHARS } from '../../../shared/services/service';

/** The list of the file picker. Some systems report no type for icon files, so their ending is named as well. */
export const ICON_FILE_ACCEPT =
  'image/png,image/jpeg,image/webp,image/gif,image/bmp,image/svg+xml,image/x-icon,image/vnd.microsoft.icon,.ico';

const MAX_ICON_FILE_BYTES = 8 * 1_024 * 1_024;
const ICON_RASTER_SIZES = [128, 96, 64];
/** A photo is five times smaller as WebP, and so keeps its size; drawings stay exact. */
const ICON_RASTER_TYPES = ['image/png', 'image/webp'];
const WEBP_QUALITY = 0.9;

export type IconResult = { ok: true; dataUrl: string } | { ok: false; reason: 'invalid' | 'tooLarge' };

const isSvgFile = ({ type, name }: File) => type === 'image/svg+xml' || /\.svg$/i.test(name);
const isImage = (file: File) => file.type.startsWith('image/') || isSvgFile(file) || /\.ico$/i.test(file.name);

/** Also on the person's other computers. */
const canBeStored = (dataUrl: string) => dataUrl.length <= MAX_SYNCED_ICON_CHARS && is(IconDataUrlSchema, dataUrl);

function readFileAsDataUrl(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(content);
  });
}

async function decodeImageFile(file: File): Promise<HTMLImageElement> {
  // A file without a type would not be recognised as an SVG.
  const address = URL.createObjectURL(isSvgFile(file) ? new Blob([file], { type: 'image/svg+xml' }) : file);
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    return image;
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** The whole image, centred; what it does not fill stays transparent. */
export function fitIntoSquare(width: number, height: number, size: number) {
  // An SVG need not have a size of its own.
  const [sourceWidth, sourceHeight] = [width || size, height || size];
  const scale = Math.min(size / sourceWidth, size / sourceHeight);
  const drawnWidth = Math.max(1, Math.round(sourceWidth * scale));
  const drawnHeight = Math.max(1, Math.round(sourceHeight * scale));
  return {
    left: Math.round((size - drawnWidth) / 2),
    top: Math.round((size - drawnHeight) / 2),
    width: drawnWidth,
    height: drawnHeight,
  };
}

function rasteriseIcon(image: HTMLImageElement, size: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = size;
  canvas.height = size;
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  const { left, top, width, height } = fitIntoSquare(image.naturalWidth, image.naturalHeight, size);
  context.drawImage(image, left, top, width, height);
  return canvas;
}

export async function processIconFile(file: File): Promise<IconResult> {
  if (!isImage(file)) return { ok: false, reason: 'invalid' };
  if (file.size > MAX_ICON_FILE_BYTES) return { ok: false, reason: 'tooLarge' };
  try {
    if (isSvgFile(file)) {
      const dataUrl = await readFileAsDataUrl(new Blob([file], { type: 'image/svg+xml' }));
      if (canBeStored(dataUrl)) return { ok: true, dataUrl };
    }
    const image = await decodeImageFile(file);
    for (const size of ICON_RASTER_SIZES) {
      const drawing = rasteriseIcon(image, size);
      const dataUrl = ICON_RASTER_TYPES.map((type) => drawing.toDataURL(type, WEBP_QUALITY)).find(canBeStored);
      if (dataUrl) return { ok: true, dataUrl };
    }
    return { ok: false, reason: 'tooLarge' };
  } catch {
    return { ok: false, reason: 'invalid' }; // no image, whatever its name says
  }
}
