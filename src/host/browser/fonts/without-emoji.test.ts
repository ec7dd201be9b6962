import assert from 'node:assert/strict';
import { test } from 'vitest';
import { withoutEmoji } from './without-emoji';

/** A font of nothing but its list of characters. */
function fontOf(groups: ReadonlyArray<readonly [first: number, last: number, glyph: number]>): Buffer {
  const words = [0x00010000, 0x00010000, 0, 0x636d6170, 0, 28, 0, 1, 0x0003000a, 12, 0x000c0000, 0, 0, groups.length];
  const font = Buffer.alloc(4 * (words.length + 3 * groups.length));
  for (const [index, word] of [...words, ...groups.flat()].entries()) font.writeUInt32BE(word, 4 * index);
  return font;
}

function charactersOf(font: Buffer): Map<number, number> {
  const part = font.readUInt32BE(20) + 12;
  const characters = new Map<number, number>();
  for (let index = 0; index < font.readUInt32BE(part + 12); index++) {
    const [first, last, glyph] = [0, 4, 8].map((at) => font.readUInt32BE(part + 16 + 12 * index + at));
    for (let character = first!; character <= last!; character++)
      characters.set(character, glyph! + character - first!);
  }
  return characters;
}

test('a text font loses its faces, and keeps every other character with its glyph', () => {
  const font = fontOf([
    [0x41, 0x43, 5],
    [0x2713, 0x2715, 20], // ✓ ✔ ✕
    [0x2b4f, 0x2b51, 30], // ⭐ in the middle
    [0x1f600, 0x1f602, 40],
  ]);
  const expected = [
    [0x41, 5],
    [0x42, 6],
    [0x43, 7],
    [0x2713, 20],
    [0x2714, 21],
    [0x2715, 22],
    [0x2b4f, 30],
    [0x2b51, 32],
  ];
  assert.deepEqual([...charactersOf(withoutEmoji(font)!)], expected);
});
