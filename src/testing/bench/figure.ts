// One line of the benchmark: what we need, what the same browser needs by itself, and what we aim at.
export type Figure = {
  name: string;
  unit: string;
  ours: number;
  browsers?: number;
  /** When `browsers` is not the browser's figure but that of something else. */
  besideName?: string;
  aim?: string;
};

const round = (value: number) => (value >= 100 ? value.toFixed(0) : value >= 10 ? value.toFixed(1) : value.toFixed(2));

export function formatFigure({ name, unit, ours, browsers, besideName = 'browser', aim }: Figure): string {
  const parts = [name.padEnd(48), `${round(ours)} ${unit}`.padEnd(20)];
  parts.push((browsers === undefined ? '' : `${besideName} ${round(browsers)}`).padEnd(16));
  parts.push((browsers === undefined ? '' : `${round(ours / browsers)} times`).padEnd(12));
  if (aim) parts.push(`aim: ${aim}`);
  return parts.join(' ').trimEnd();
}

export const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;
