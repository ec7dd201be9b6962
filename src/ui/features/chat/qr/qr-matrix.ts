// Draws the modules of a QR Code: first its fixed patterns, then the data between them.
import { alignmentCentres, versionFacts } from './qr-versions';

/** Rows from the top; true is dark. */
export type QrModules = boolean[][];

const MASKS: ReadonlyArray<(x: number, y: number) => boolean> = [
  (x, y) => (x + y) % 2 === 0,
  (_, y) => y % 2 === 0,
  (x) => x % 3 === 0,
  (x, y) => (x + y) % 3 === 0,
  (x, y) => (Math.floor(x / 3) + Math.floor(y / 2)) % 2 === 0,
  (x, y) => ((x * y) % 2) + ((x * y) % 3) === 0,
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2 === 0,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2 === 0,
];
export const MASK_NUMBERS = MASKS.map((_, mask) => mask);

const grid = (size: number) => Array.from({ length: size }, () => new Array<boolean>(size).fill(false));
const isBitSet = (value: number, bit: number) => ((value >>> bit) & 1) === 1;

/** A value, followed by the remainder with which a reader repairs it. */
function withRemainder(value: number, generator: number, length: number): number {
  let remainder = value;
  for (let step = 0; step < length; step++) remainder = (remainder << 1) ^ ((remainder >>> (length - 1)) * generator);
  return (value << length) | remainder;
}

export function createMatrix(version: number) {
  const { size } = versionFacts(version);
  const modules: QrModules = grid(size);
  const isFixed = grid(size);

  function fix(x: number, y: number, isDark: boolean) {
    modules[y]![x] = isDark;
    isFixed[y]![x] = true;
  }

  /** A square around a centre, as far as it lies inside; `isDark` gets the distance from the centre. */
  function fixSquare(centreX: number, centreY: number, radius: number, isDark: (distance: number) => boolean) {
    for (let y = Math.max(0, centreY - radius); y <= Math.min(size - 1, centreY + radius); y++) {
      for (let x = Math.max(0, centreX - radius); x <= Math.min(size - 1, centreX + radius); x++) {
        fix(x, y, isDark(Math.max(Math.abs(x - centreX), Math.abs(y - centreY))));
      }
    }
  }

  function fixPatterns() {
    for (let at = 0; at < size; at++) {
      fix(6, at, at % 2 === 0);
      fix(at, 6, at % 2 === 0);
    }
    const far = size - 4;
    for (const [x, y] of [
      [3, 3],
      [far, 3],
      [3, far],
    ] as const) {
      fixSquare(x, y, 4, (distance) => distance !== 2 && distance !== 4);
    }
    const centres = alignmentCentres(version);
    const last = centres.at(-1);
    for (const x of centres) {
      for (const y of centres) {
        const liesOnFinder = (x === 6 && (y === 6 || y === last)) || (x === last && y === 6);
        if (!liesOnFinder) fixSquare(x, y, 2, (distance) => distance !== 1);
      }
    }
  }

  function fixVersion() {
    if (version < 7) return;
    const bits = withRemainder(version, 0x1f25, 12);
    for (let bit = 0; bit < 18; bit++) {
      const [near, far] = [Math.floor(bit / 3), size - 11 + (bit % 3)];
      fix(far, near, isBitSet(bits, bit));
      fix(near, far, isBitSet(bits, bit));
    }
  }

  /** Level M and the mask, twice. */
  function fixFormat(mask: number) {
    const bits = withRemainder(mask, 0x537, 10) ^ 0x5412;
    for (let bit = 0; bit < 15; bit++) {
      const isDark = isBitSet(bits, bit);
      // Around the first finder, stepping over the timing patterns.
      if (bit < 8) fix(8, bit < 6 ? bit : bit + 1, isDark);
      else fix(bit === 8 ? 7 : 14 - bit, 8, isDark);
      // Beside the other two.
      if (bit < 8) fix(size - 1 - bit, 8, isDark);
      else fix(8, size - 15 + bit, isDark);
    }
    fix(8, size - 8, true);
  }

  /** Up and down in pairs of columns, from the right. */
  function drawData(codewords: readonly number[]) {
    let bit = 0;
    let isUpward = true;
    for (let right = size - 1; right > 0; right -= right === 8 ? 3 : 2) {
      for (let step = 0; step < size; step++) {
        const y = isUpward ? size - 1 - step : step;
        for (const x of [right, right - 1]) {
          if (isFixed[y]![x]) continue;
          modules[y]![x] = isBitSet(codewords[bit >>> 3] ?? 0, 7 - (bit & 7));
          bit++;
        }
      }
      isUpward = !isUpward;
    }
  }

  /** Twice is as before. */
  function toggleMask(mask: number) {
    const isMasked = MASKS[mask]!;
    for (let y = 0; y < size; y++) {
      for (let x = 0; x < size; x++) if (!isFixed[y]![x] && isMasked(x, y)) modules[y]![x] = !modules[y]![x];
    }
  }

  fixPatterns();
  fixVersion();
  fixFormat(0); // keeps its place free
  return { size, modules, drawData, toggleMask, fixFormat };
}
