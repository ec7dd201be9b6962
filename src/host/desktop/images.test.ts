import { expect, test } from 'vitest';
import type { Bitmap } from '../api';
import { createImages } from './images';

const images = createImages();
const RED = [0, 0, 255, 255]; // blue, green, red, alpha
const CLEAR_BLUE = [255, 0, 0, 0];
const bitmap = (width: number, height: number, colour: readonly number[], rest: Partial<Bitmap> = {}): Bitmap => ({
  width,
  height,
  scale: 1,
  alpha: 'straight',
  pixels: Uint8Array.from({ length: width * height * 4 }, (_, index) => colour[index % 4]!),
  ...rest,
});

test('a picture survives the way through a PNG, with its transparency', () => {
  const pixels = Uint8Array.from([10, 20, 30, 255, 40, 50, 60, 128]);
  const drawn = images.fromPixels([bitmap(2, 1, RED, { pixels })]);
  const read = images.fromPng(drawn.toPng());
  expect([...read.pixels()]).toEqual([...pixels]);
  expect(read.size()).toEqual({ width: 2, height: 1 });
});

test('premultiplied colours become plain ones', () => {
  const half = bitmap(1, 1, [0, 64, 128, 128], { alpha: 'premultiplied' });
  expect([...images.fromPixels([half]).pixels()]).toEqual([0, 128, 255, 128]);
});

test('each scale keeps its own bitmap, and all are drawn at one size', () => {
  const image = images.fromPixels([bitmap(48, 48, RED, { scale: 2 }), bitmap(24, 24, RED)]);
  expect(image.scales).toEqual([1, 2]);
  expect(image.size(2)).toEqual({ width: 24, height: 24 });
  expect(image.pixels(2)).toHaveLength(48 * 48 * 4);
});

test('what is no picture, or asks for gigabytes, is an empty image', () => {
  const huge = images.fromPixels([bitmap(1, 1, RED)]).toPng();
  new DataView(huge.buffer).setUint32(16, 100_000);
  new DataView(huge.buffer).setUint32(20, 100_000);
  for (const bytes of [new Uint8Array(0), new TextEncoder().encode('GIF89a, not at all what was asked'), huge]) {
    const image = images.fromPng(bytes);
    expect([image.isEmpty, image.toPng().length]).toEqual([true, 0]);
  }
  expect(() => images.fromPixels([bitmap(2, 2, RED, { pixels: new Uint8Array(3) })])).toThrow();
});

test('shrinking keeps the proportions and mixes no colour of invisible pixels in', () => {
  const pixels = Uint8Array.from({ length: 40 * 20 * 4 }, (_, index) => {
    const isLeftHalf = Math.floor(index / 4) % 2 === 0;
    return (isLeftHalf ? RED : CLEAR_BLUE)[index % 4]!;
  });
  const small = images.fromPixels([bitmap(40, 20, RED, { pixels })]).resize({ width: 10 });
  expect(small.size()).toEqual({ width: 10, height: 5 });
  const [blue, green, red, alpha] = small.pixels().subarray(4 * 22);
  expect([blue, green, red]).toEqual([0, 0, 255]);
  expect(alpha).toBeGreaterThan(110);
  expect(alpha).toBeLessThan(145);
});
