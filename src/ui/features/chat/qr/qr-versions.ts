// What the standard says of each size of a QR Code, at error correction level M.

export const MAX_VERSION = 40;

// From version 1 on.
const CORRECTION_LENGTHS = [
  10, 16, 26, 18, 24, 16, 18, 22, 22, 26, 30, 22, 22, 24, 24, 28, 28, 26, 26, 26, 26, 28, 28, 28, 28, 28, 28, 28, 28,
  28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28,
];
const BLOCK_COUNTS = [
  1, 1, 1, 2, 2, 4, 4, 4, 5, 5, 5, 8, 9, 9, 10, 10, 11, 13, 14, 16, 17, 17, 18, 20, 21, 23, 25, 26, 28, 29, 31, 33, 35,
  37, 38, 40, 43, 45, 47, 49,
];

const alignmentCount = (version: number) => (version === 1 ? 0 : Math.floor(version / 7) + 2);

/** Modules that are left beside the patterns. */
function rawModules(version: number): number {
  const count = alignmentCount(version);
  const patterns = (count === 0 ? 0 : (25 * count - 10) * count - 55) + (version >= 7 ? 36 : 0);
  return (16 * version + 128) * version + 64 - patterns;
}

export function versionFacts(version: number) {
  const blockCount = BLOCK_COUNTS[version - 1]!;
  const correctionLength = CORRECTION_LENGTHS[version - 1]!;
  return {
    size: 4 * version + 17,
    blockCount,
    correctionLength,
    dataCodewords: Math.floor(rawModules(version) / 8) - blockCount * correctionLength,
  };
}

/** Where the centres of the small squares lie, in both directions. */
export function alignmentCentres(version: number): number[] {
  const count = alignmentCount(version);
  if (count === 0) return [];
  const step = version === 32 ? 26 : 2 * Math.ceil((4 * version + 4) / (2 * count - 2));
  const last = 4 * version + 10;
  return [6, ...Array.from({ length: count - 1 }, (_, index) => last - (count - 2 - index) * step)];
}
