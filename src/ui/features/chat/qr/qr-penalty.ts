// How hard a finished QR Code is to read. Of the eight masks the one with the lowest penalty is used.
import type { QrModules } from './qr-matrix';

// Eleven modules that look like the middle of a finder pattern, with a light margin on one side.
const FINDER_LIKE = [0b10111010000, 0b00001011101];

function linePenalty(line: readonly boolean[]): number {
  let penalty = 0;
  let run = 0;
  let last11 = 0;
  for (const [at, isDark] of line.entries()) {
    run = at > 0 && line[at - 1] === isDark ? run + 1 : 1;
    if (run === 5) penalty += 3;
    if (run > 5) penalty += 1;
    last11 = ((last11 << 1) | Number(isDark)) & 0x7ff;
    if (at >= 10 && FINDER_LIKE.includes(last11)) penalty += 40;
  }
  return penalty;
}

function squaresPenalty(modules: QrModules): number {
  let squares = 0;
  for (let y = 1; y < modules.length; y++) {
    const [above, row] = [modules[y - 1]!, modules[y]!];
    for (let x = 1; x < row.length; x++) {
      if (row[x] === row[x - 1] && row[x] === above[x] && row[x] === above[x - 1]) squares++;
    }
  }
  return 3 * squares;
}

export function qrPenalty(modules: QrModules): number {
  const columns = modules.map((_, x) => modules.map((row) => row[x]!));
  const lines = [...modules, ...columns].reduce((sum, line) => sum + linePenalty(line), 0);
  const total = modules.length ** 2;
  const dark = modules.reduce((sum, row) => sum + row.filter(Boolean).length, 0);
  const imbalance = Math.ceil(Math.abs(20 * dark - 10 * total) / total) - 1;
  return lines + squaresPenalty(modules) + 10 * imbalance;
}
