// Turns a text into the data codewords of the smallest QR Code that holds it.
import { MAX_VERSION, versionFacts } from './qr-versions';

/**
 * Encodes a text as pieces of a value and a bit width, alphanumeric where possible and UTF-8 bytes
 * otherwise. It then takes the first version with room for them, and pack joins the bits into
 * codewords. A character's position in this string is its value, so the order must stay.
 */
const ALPHANUMERIC = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ $%*+-./:';

type Piece = { value: number; bits: number };
type Mode = { indicator: number; count: number; countBits: (version: number) => number; pieces: Piece[] };

function alphanumericMode(text: string): Mode {
  const values = [...text].map((char) => ALPHANUMERIC.indexOf(char));
  const pieces: Piece[] = [];
  for (let index = 0; index < values.length; index += 2) {
    const [first, second] = [values[index]!, values[index + 1]];
    // "AB" becomes 45 * 10 + 11 = 461. The highest pair, 45 * 44 + 44 = 2024, still fits into 11
    // bits.
    pieces.push(second === undefined ? { value: first, bits: 6 } : { value: 45 * first + second, bits: 11 });
  }
  const countBits = (version: number) => (version < 10 ? 9 : version < 27 ? 11 : 13);
  return { indicator: 0b0010, count: values.length, countBits, pieces };
}

function byteMode(text: string): Mode {
  // The count is of bytes, not characters: "é" counts as 2.
  const pieces = Array.from(new TextEncoder().encode(text), (value) => ({ value, bits: 8 }));
  return { indicator: 0b0100, count: pieces.length, countBits: (version) => (version < 10 ? 8 : 16), pieces };
}

const isAlphanumeric = (text: string) => text !== '' && [...text].every((char) => ALPHANUMERIC.includes(char));

/** Null when no version holds the text. */
export function encodeData(text: string): { version: number; codewords: number[] } | null {
  const mode = isAlphanumeric(text) ? alphanumericMode(text) : byteMode(text);
  const dataBits = mode.pieces.reduce((sum, { bits }) => sum + bits, 0);
  for (let version = 1; version <= MAX_VERSION; version++) {
    const capacity = versionFacts(version).dataCodewords;
    const countBits = mode.countBits(version);
    // The terminator is left out of the sum, because pack shortens it when room is scarce.
    if (4 + countBits + dataBits > 8 * capacity) continue;
    const head = [
      { value: mode.indicator, bits: 4 },
      { value: mode.count, bits: countBits },
    ];
    return { version, codewords: pack([...head, ...mode.pieces], capacity) };
  }
  return null;
}

function pack(pieces: readonly Piece[], capacity: number): number[] {
  const bits = pieces.flatMap(({ value, bits }) =>
    Array.from({ length: bits }, (_, i) => (value >>> (bits - 1 - i)) & 1),
  );
  const terminator = Math.min(4, 8 * capacity - bits.length);
  const length = Math.ceil((bits.length + terminator) / 8);
  const codewords = Array.from({ length }, (_, index) =>
    Array.from({ length: 8 }, (_, bit) => bits[8 * index + bit] ?? 0).reduce((value, bit) => 2 * value + bit, 0),
  );
  // The XOR swaps the two padding values, giving 0xec, 0x11, 0xec and so on.
  for (let pad = 0xec; codewords.length < capacity; pad ^= 0xec ^ 0x11) codewords.push(pad);
  return codewords;
}
