// A copy of a text font that leaves the emoji to the desktop's colour font. A browser takes each character from the
// first font of the page that has it, and DejaVu Sans, for one, has some eighty faces in black and white.

const TABLE_ENTRY_BYTES = 16;
const GROUP_BYTES = 12;
const COLOURED = /\p{Emoji_Presentation}/u;

/** Null for a font that is built in another way: it stays as it is. */
export function withoutEmoji(font: Buffer): Buffer | null {
  const entry = findCharacterTable(font);
  const groups = entry === null ? null : readGroups(font, font.readUInt32BE(entry + 8));
  if (entry === null || !groups) return null;
  const table = writeTable(groups.flatMap(leaveOutEmoji));
  const start = Math.ceil(font.length / 4) * 4;
  const copy = Buffer.concat([font, Buffer.alloc(start - font.length), table]);
  copy.writeUInt32BE(start, entry + 8);
  copy.writeUInt32BE(table.length, entry + 12);
  return copy;
}

/** Neighbouring characters, the first one's glyph, and so on. */
type Group = readonly [first: number, last: number, glyph: number];

function findCharacterTable(font: Buffer): number | null {
  if (font.toString('latin1', 0, 4) === 'ttcf') return null; // several fonts in one file
  for (let index = 0; index < font.readUInt16BE(4); index++) {
    const entry = 12 + TABLE_ENTRY_BYTES * index;
    if (font.toString('latin1', entry, entry + 4) === 'cmap') return entry;
  }
  return null;
}

function readGroups(font: Buffer, table: number): Group[] | null {
  const parts = Array.from(
    { length: font.readUInt16BE(table + 2) },
    (_, index) => table + font.readUInt32BE(table + 8 + 8 * index),
  );
  const full = parts.find((part) => font.readUInt16BE(part) === 12);
  const hasVariants = parts.some((part) => font.readUInt16BE(part) === 14); // Chinese and Japanese need them
  if (full === undefined || hasVariants) return null;
  return Array.from({ length: font.readUInt32BE(full + 12) }, (_, index) => {
    const group = full + 16 + GROUP_BYTES * index;
    return [font.readUInt32BE(group), font.readUInt32BE(group + 4), font.readUInt32BE(group + 8)] as const;
  });
}

function leaveOutEmoji([first, last, glyph]: Group): Group[] {
  const kept: Group[] = [];
  let start = first;
  for (let character = first; character <= last + 1; character++) {
    if (character <= last && !COLOURED.test(String.fromCodePoint(character))) continue;
    if (character > start) kept.push([start, character - 1, glyph + start - first]);
    start = character + 1;
  }
  return kept;
}

function writeTable(groups: readonly Group[]): Buffer {
  const length = 16 + GROUP_BYTES * groups.length;
  const head = Buffer.alloc(12 + 16);
  head.writeUInt16BE(1, 2); // one part: for Windows, all of Unicode
  head.writeUInt16BE(3, 4);
  head.writeUInt16BE(10, 6);
  head.writeUInt32BE(12, 8);
  head.writeUInt16BE(12, 12);
  head.writeUInt32BE(length, 16);
  head.writeUInt32BE(groups.length, 24);
  const body = Buffer.alloc(GROUP_BYTES * groups.length);
  for (const [index, value] of groups.flat().entries()) body.writeUInt32BE(value, 4 * index);
  return Buffer.concat([head, body]);
}
