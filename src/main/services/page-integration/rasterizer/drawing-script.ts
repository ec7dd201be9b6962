// What the rasterizer's page does for one picture. It answers null for one that it cannot read.

/** One drawing of the picture, in pixels. */
export type DrawingFrame = {
  side: number;
  scale: number;
  /** "square": exactly that size, the picture in the middle. "inside": at most that size, and never enlarged. */
  shape: 'square' | 'inside';
};

const DRAW = `async (source, frames) => {
  const picture = new Image();
  const isRead = await new Promise((resolve) => {
    picture.onload = () => resolve(true);
    picture.onerror = () => resolve(false);
    picture.src = source;
  });
  const { naturalWidth, naturalHeight } = picture;
  const longSide = Math.max(naturalWidth, naturalHeight);
  if (!isRead || longSide === 0) return null;

  return frames.map(({ side, shape }) => {
    const isSquare = shape === 'square';
    const factor = isSquare ? side / longSide : Math.min(1, side / longSide);
    const fit = (length) => (isSquare ? length * factor : Math.max(1, Math.round(length * factor)));
    const size = { width: fit(naturalWidth), height: fit(naturalHeight) };
    const { width, height } = isSquare ? { width: side, height: side } : size;
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d', {
      willReadFrequently: true,
    });
    context.imageSmoothingQuality = 'high';
    context.drawImage(picture, (width - size.width) / 2, (height - size.height) / 2, size.width, size.height);

    const { data } = context.getImageData(0, 0, width, height);
    for (let at = 0; at < data.length; at += 4) [data[at], data[at + 2]] = [data[at + 2], data[at]];
    return { width, height, pixels: btoa(Array.from(data, (byte) => String.fromCharCode(byte)).join('')) };
  });
}`;

export const drawingScript = (source: string, frames: readonly DrawingFrame[]) =>
  `(${DRAW})(${JSON.stringify(source)}, ${JSON.stringify(frames)})`;
