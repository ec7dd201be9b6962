// The codewords with which a reader repairs a damaged QR Code: Reed-Solomon over GF(256).

/** In the field of the polynomial 0x11D, by "Russian peasant" multiplication. */
function multiply(a: number, b: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ ((product >>> 7) * 0x11d);
    product ^= ((b >>> bit) & 1) * a;
  }
  return product;
}

/** The factors of (x - 2^0)(x - 2^1)…, without the leading one. */
function generator(length: number): number[] {
  const factors: number[] = Array.from({ length }, (_, index) => (index === length - 1 ? 1 : 0));
  let root = 1;
  for (let step = 0; step < length; step++) {
    for (let index = 0; index < length; index++) {
      factors[index] = multiply(factors[index]!, root) ^ (factors[index + 1] ?? 0);
    }
    root = multiply(root, 2);
  }
  return factors;
}

function correctionOf(data: readonly number[], factors: readonly number[]): number[] {
  const remainder = factors.map(() => 0);
  for (const codeword of data) {
    const factor = codeword ^ remainder.shift()!;
    remainder.push(0);
    for (const [index, value] of factors.entries()) remainder[index]! ^= multiply(value, factor);
  }
  return remainder;
}

/** Reads column by column; the short rows end before the others. */
const interleave = (rows: ReadonlyArray<readonly number[]>) =>
  Array.from({ length: Math.max(...rows.map((row) => row.length)) }, (_, column) =>
    rows.flatMap((row) => row[column] ?? []),
  ).flat();

/** Cuts the data into blocks, the short ones first, and answers all codewords in the order in which they are drawn. */
export function addErrorCorrection(data: readonly number[], blockCount: number, correctionLength: number): number[] {
  const shortLength = Math.floor(data.length / blockCount);
  const shortCount = blockCount - (data.length % blockCount);
  const factors = generator(correctionLength);
  let from = 0;
  const blocks = Array.from({ length: blockCount }, (_, index) =>
    data.slice(from, (from += shortLength + (index < shortCount ? 0 : 1))),
  );
  return [...interleave(blocks), ...interleave(blocks.map((block) => correctionOf(block, factors)))];
}
