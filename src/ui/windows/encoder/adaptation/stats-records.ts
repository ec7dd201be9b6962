// Reads the records of a statistics report, in which any field may be missing.
export type StatsRecord = Readonly<Record<string, unknown>>;
export type StatsReport = ReadonlyMap<unknown, StatsRecord>;

export const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);
export const oneOf = <const Known>(known: readonly Known[], value: unknown) =>
  known.find((item) => item === value) ?? null;
export const recordsOf = (report: StatsReport, type: string) =>
  [...report.values()].filter((record) => record['type'] === type);

/** Rounded, and within what the messages to the core allow. */
export function bounded(value: unknown, max: number, { decimals = 0, times = 1 } = {}): number | null {
  const number = numberOf(value);
  return number === null ? null : Number(Math.min(max, Math.max(0, number * times)).toFixed(decimals));
}
