/*
 * Checks the drawn shapes by reading single pixels back out of the raw buffer, since a whole
 * picture would be hard to compare. The points are picked by hand from the proportions in the
 * painter, so a change of a radius or a centre there can move them to the other side of an edge.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { drawOverlayDot, fallbackIcon, UNREAD_RED, withUnreadDot } from './pixel-painter';

const pixelAt = ({ width, pixels }: { width: number; pixels: Uint8Array }, x: number, y: number) => [
  ...pixels.subarray((y * width + x) * 4, (y * width + x) * 4 + 4),
];
const RED = [68, 68, 239, 255]; // blue, green, red, alpha

test('the unread dot stands apart from the icon', () => {
  const icon = { width: 32, height: 32, pixels: new Uint8Array(32 * 32 * 4).fill(200) };
  const dotted = withUnreadDot(icon);
  // On a side of 32 the dot has its centre at (24.32, 7.68) and a radius of 7.04, and the clearing
  // reaches 8.96. Pixel 16 lies about 7.8 away, in the ring; pixel 14 lies about 9.8 away and
  // keeps the icon's 200.
  assert.deepEqual(pixelAt(dotted, 24, 7), RED);
  assert.deepEqual(pixelAt(dotted, 16, 7), [0, 0, 0, 0]);
  assert.deepEqual(pixelAt(dotted, 14, 7), [200, 200, 200, 200]);
  // The dot goes onto a copy, so the icon passed in must stay as it was.
  assert.deepEqual(pixelAt(icon, 24, 7), [200, 200, 200, 200]);
});

test('edges are smooth, and half a pixel keeps its colour', () => {
  const dot = drawOverlayDot(UNREAD_RED);
  assert.deepEqual([pixelAt(dot, 8, 8), pixelAt(dot, 0, 0)], [RED, [0, 0, 0, 0]]);
  // Ten of the 16 sample points of this pixel lie within the radius of 6.4, so alpha is about 159.
  // The colour must still be the full red, because the pixels are not premultiplied.
  const [blue, green, red, alpha] = pixelAt(dot, 3, 3) as [number, number, number, number];
  assert.deepEqual([blue, green, red], RED.slice(0, 3));
  assert.ok(alpha > 0 && alpha < 255);
});

test('the fallback icon is a rounded tile from violet to cyan with a white disc', () => {
  const icon = fallbackIcon(16, 2);
  assert.deepEqual([icon.width, icon.scale], [32, 2]);
  assert.equal(pixelAt(icon, 0, 0)[3], 0);
  assert.deepEqual(pixelAt(icon, 16, 15), [255, 255, 255, 255]);
  // Both points lie in the tile but outside the disc, one near the start of the diagonal gradient
  // and one near its end. Red falls from 139 to 6 and blue from 246 to 212.
  const [blueAbove, , redAbove] = pixelAt(icon, 8, 2) as [number, number, number];
  const [blueBelow, , redBelow] = pixelAt(icon, 24, 29) as [number, number, number];
  assert.ok(redAbove > redBelow && blueAbove > blueBelow);
});
