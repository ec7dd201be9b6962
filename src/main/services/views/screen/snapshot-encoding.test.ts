/*
 * Checks `bitmapLooksEmpty` with tiny pictures, one test for each row of a table.
 */
import { expect, test } from 'vitest';
import { bitmapLooksEmpty } from './snapshot-encoding';

const pixels = (...colours: number[][]) => new Uint8Array(colours.flatMap((colour) => [...colour, 255]));
const WHITE = [255, 255, 255];
/**
 * The limit lies between two rows: 255 - 249 = 6 is still empty, 255 - 248 = 7 is not. Bytes that
 * do not fill a pixel are skipped.
 */
const pictures: Array<[string, Uint8Array, boolean]> = [
  ['no pixel', new Uint8Array(3), true],
  ['one colour', pixels(WHITE, WHITE), true],
  ['one black pixel', pixels(WHITE, WHITE, [0, 0, 0]), false],
  ['noise within the tolerance', pixels(WHITE, [249, 255, 255]), true],
  ['a shade more', pixels(WHITE, [255, 248, 255]), false],
  ['half a pixel at the end', new Uint8Array([...pixels(WHITE), 0, 0]), true],
];
for (const [name, picture, isEmpty] of pictures) {
  test(`empty picture: ${name}`, () => expect(bitmapLooksEmpty(picture)).toBe(isEmpty));
}
