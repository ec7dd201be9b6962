// Draws a text as a QR Code.
import { useMemo } from 'react';
import { QrEncoder } from '../qr/qr-encoder';
import type { QrModules } from '../qr/qr-matrix';

/** The light border that a reader needs. */
const MARGIN = 4;

/** One rectangle for each run of dark modules in a row. */
export const qrPath = (modules: QrModules): string =>
  modules
    .flatMap((row, y) => {
      const runs: string[] = [];
      for (let x = 0; x < row.length; x++) {
        if (!row[x]) continue;
        const from = x;
        while (row[x + 1]) x++;
        const length = x - from + 1;
        runs.push(`M${from + MARGIN} ${y + MARGIN}h${length}v1h-${length}z`);
      }
      return runs;
    })
    .join('');

export function QrCode({ value, size = 188, label }: { value: string; size?: number; label: string }) {
  const symbol = useMemo(() => QrEncoder(value), [value]);
  if (!symbol) return null;
  const side = symbol.size + 2 * MARGIN;
  return (
    <svg
      role="img"
      aria-label={label}
      width={size}
      height={size}
      viewBox={`0 0 ${side} ${side}`}
      shapeRendering="crispEdges"
      className="mx-auto shrink-0"
    >
      <rect width={side} height={side} rx={3} fill="#fff" />
      <path d={qrPath(symbol.modules)} fill="#0A0918" />
    </svg>
  );
}
