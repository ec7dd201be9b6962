// Turns a text into a QR Code (model 2, error correction level M). Drawn by hand, and to stay so: docs/why.md.
import { addErrorCorrection } from './error-correction';
import { encodeData } from './qr-data';
import { createMatrix, MASK_NUMBERS, type QrModules } from './qr-matrix';
import { qrPenalty } from './qr-penalty';
import { versionFacts } from './qr-versions';

/** Without the light margin that must surround it. */
export type QrSymbol = { size: number; version: number; mask: number; modules: QrModules };

/** Null when the text is too long. */
export function QrEncoder(text: string): QrSymbol | null {
  const data = encodeData(text);
  if (data === null) return null;
  const { version, codewords } = data;
  const { blockCount, correctionLength } = versionFacts(version);
  const matrix = createMatrix(version);
  matrix.drawData(addErrorCorrection(codewords, blockCount, correctionLength));

  const penalties = MASK_NUMBERS.map((mask) => {
    matrix.toggleMask(mask);
    matrix.fixFormat(mask);
    const penalty = qrPenalty(matrix.modules);
    matrix.toggleMask(mask);
    return penalty;
  });
  const mask = penalties.indexOf(Math.min(...penalties));
  matrix.toggleMask(mask);
  matrix.fixFormat(mask);
  return { size: matrix.size, version, mask, modules: matrix.modules };
}
