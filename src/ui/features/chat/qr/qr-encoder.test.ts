/*
 * Checks the encoder mostly against an independent reader: a text is encoded, its modules are
 * painted into an image, and ZXing must give back the same text, mask and version. Text lengths
 * are not listed but searched through `encodeData`, so each version is tried at its capacity. Each
 * symbol is then read twice more with one copy of its format information wiped. What a reader
 * would let pass is compared module by module and byte by byte instead.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { beforeAll, test } from 'vitest';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { encodeData } from './qr-data';
import { QrEncoder } from './qr-encoder';
import type { QrModules } from './qr-matrix';

beforeAll(async () => {
  // The WebAssembly comes from disk, and the copy gives an `ArrayBuffer` with exactly the file's
  // bytes, as a Node buffer may be a view into a larger one.
  const wasm = readFileSync(createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm'));
  await prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer }, fireImmediately: true });
});

const SCALE = 2;

/** Answers what a reader makes of the drawn symbol. */
async function read(modules: QrModules) {
  // Four light modules on each side: version 1 has 21 modules, so 2 * (21 + 8) = 58 pixels. In the
  // margin the index falls outside the array and `?.` yields undefined, which stays white.
  const width = SCALE * (modules.length + 8);
  const data = new Uint8ClampedArray(4 * width * width).fill(255);
  for (let y = 0; y < width; y++) {
    for (let x = 0; x < width; x++) {
      const isDark = modules[Math.floor(y / SCALE) - 4]?.[Math.floor(x / SCALE) - 4];
      if (isDark) data.fill(0, 4 * (y * width + x), 4 * (y * width + x) + 3);
    }
  }
  const image = { data, width, height: width, colorSpace: 'srgb' } as ImageData;
  const [result] = await readBarcodes(image, { formats: ['QRCode'], isPure: true });
  if (!result) return null;
  const extra = JSON.parse(result.extra) as Record<string, unknown>;
  const { DataMask, ECLevel, UEC, Version } = extra;
  return { text: result.text, isMirrored: result.isMirrored, DataMask, ECLevel, UEC, Version };
}

/** The longest text that fits, found by what the encoder itself answers. */
function fill(version: number, char: string): string {
  // `fits` always fits and `tooLong` never does, so the search ends when they are neighbours. A
  // null from `encodeData` counts as version 41, above any limit.
  let [fits, tooLong] = [1, 4_000];
  while (tooLong - fits > 1) {
    const middle = (fits + tooLong) >> 1;
    if ((encodeData(char.repeat(middle))?.version ?? 41) <= version) fits = middle;
    else tooLong = middle;
  }
  return char.repeat(fits);
}

/** The modules with one of the two copies of the format information painted light. */
const withoutFormat = (modules: QrModules, isFirst: boolean): QrModules => {
  // Each copy has 15 modules. The first skips row and column 6, where the timing patterns run; the
  // second starts below the dark module at `size - 8`.
  const isFormat = (x: number, y: number) =>
    isFirst
      ? (x === 8 && y < 9 && y !== 6) || (y === 8 && x < 8 && x !== 6)
      : (y === 8 && x >= modules.length - 8) || (x === 8 && y > modules.length - 8);
  return modules.map((row, y) => row.map((isDark, x) => isDark && !isFormat(x, y)));
};

for (const char of ['K', 'k']) {
  test(`a reader finds no fault in any version filled with "${char}"`, async () => {
    for (let version = 1; version <= 40; version++) {
      const text = fill(version, char);
      const symbol = QrEncoder(text)!;
      const wanted = { text, isMirrored: false, DataMask: symbol.mask, ECLevel: 'M', UEC: 1, Version: `${version}` };
      assert.deepEqual(await read(symbol.modules), wanted);
      for (const isFirst of [true, false]) {
        assert.equal((await read(withoutFormat(symbol.modules, isFirst)))?.text, text, `version ${version}`);
      }
    }
  });
}

test('the longest texts', () => {
  const longest = (version: number, char: string) => fill(version, char).length;
  assert.deepEqual([longest(1, 'K'), longest(1, 'k'), longest(40, 'K'), longest(40, 'k')], [20, 14, 3_391, 2_331]);
  assert.equal(QrEncoder('K'.repeat(3_392)), null);
  // 1,166 times two is 2,332 bytes, one more than version 40 holds.
  assert.equal(QrEncoder('é'.repeat(1_166)), null); // two bytes each
});

// A reader forgives all of these.
test('draws the timing patterns, the dark module and the padding as the standard says', () => {
  const { modules, size } = QrEncoder('A')!;
  for (let at = 8; at < size - 8; at++)
    assert.deepEqual([modules[6]![at], modules[at]![6]], [at % 2 === 0, at % 2 === 0]);
  assert.equal(modules[size - 8]![8], true);
  assert.deepEqual(encodeData('A')?.codewords, [
    ...[0x20, 0x09, 0x40], // alphanumeric, one character, "A", the end, and zeros up to the next byte
    ...[0xec, 0x11, 0xec, 0x11, 0xec, 0x11, 0xec, 0x11, 0xec, 0x11, 0xec, 0x11, 0xec],
  ]);
});
