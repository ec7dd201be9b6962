// The labels of the chart's time axis: at round local times, as many as there is room for.
import { INTERVAL_MS, type MarketInterval } from '../../../../../shared/privacy/market';
import { dateFormat } from '../../../../texts/formatters';

export type TimeTick = {
  /**
   * The position in the times given to timeTicks, not among the ticks.
   */
  index: number;
  x: number;
  width: number;
  label: string;
  /**
   * True where something larger than the unit begins, such as a new day among times of day. Such
   * labels get their place first.
   */
  major: boolean;
  anchor: 'start' | 'middle' | 'end';
};
type DateParts = ReturnType<typeof localDateParts>;
type Unit = { kind: keyof typeof UNIT_MS; count: number };

const DAY_MS = INTERVAL_MS['1d'];
/**
 * A month of 30 days serves only to choose a unit; bucketOf counts real calendar months.
 */
const UNIT_MS = { minute: 60_000, day: DAY_MS, week: 7 * DAY_MS, month: 30 * DAY_MS };
const units = (kind: Unit['kind'], counts: number[]) => counts.map((count) => ({ kind, count }));
/**
 * Must run from short to long, since chooseUnit takes the first one that suits.
 */
const TIME_TICK_UNITS: readonly Unit[] = [
  ...units('minute', [15, 30, 60, 120, 180, 240, 360, 480, 720]),
  ...units('day', [1, 2, 3]),
  ...units('week', [1, 2]),
  ...units('month', [1, 2, 3, 6, 12]),
];
const FORMATS = {
  time: { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' },
  date: { day: 'numeric', month: 'short' },
  month: { month: 'short' },
  year: { year: 'numeric' },
} satisfies Record<string, Intl.DateTimeFormatOptions>;
const MIN_GAP_PX = 10;

function localDateParts(atMs: number) {
  const date = new Date(atMs);
  const [year, month] = [date.getFullYear(), date.getMonth()];
  // The local date is counted as if it were in UTC, so neighbouring days differ by exactly 1, even
  // where a clock change makes a local day 23 or 25 hours long.
  const day = Date.UTC(year, month, date.getDate()) / DAY_MS;
  return { day, minute: date.getHours() * 60 + date.getMinutes(), month, year };
}

/**
 * For 100 hourly candles on 720 px there is room for 10 labels, so 100 hours / 10 / 1.2 asks for
 * at least 8.3 hours, and the unit becomes 720 minutes. Minute units must also be a multiple of
 * the interval: 4-hour candles skip 360 minutes and can use 480.
 */
function chooseUnit(spanMs: number, intervalMs: number, plotWidth: number): Unit {
  const wantedMs = Math.max(intervalMs, spanMs + intervalMs) / Math.max(2, Math.floor(plotWidth / 72)) / 1.2;
  const suits = ({ kind, count }: Unit) => {
    const lengthMs = count * UNIT_MS[kind];
    return lengthMs >= Math.max(wantedMs, intervalMs) && (kind !== 'minute' || lengthMs % intervalMs === 0);
  };
  return TIME_TICK_UNITS.find(suits) ?? { kind: 'month', count: 12 };
}

/**
 * Candles of the same unit share a number, and a tick is due where it changes. Comparing numbers
 * also finds the new bucket when the candle at its exact start is absent.
 */
function bucketOf({ day, minute, month, year }: DateParts, { kind, count }: Unit): number {
  // Day 0 was a Thursday, and weeks begin on Monday.
  const position = { minute: day * 1_440 + minute, day, week: (day + 3) / 7, month: year * 12 + month }[kind];
  return Math.floor(position / count);
}

/**
 * Minutes and months compare with the previous candle, days and weeks with the last candidate,
 * because a month can turn between two ticks.
 */
function chooseText({ kind }: Unit, parts: DateParts, previous: DateParts, labelled: DateParts | null) {
  const text = (format: keyof typeof FORMATS, major: boolean) => ({ format, major });
  if (kind === 'minute') return parts.day === previous.day ? text('time', false) : text('date', true);
  if (kind === 'month') return parts.year === previous.year ? text('month', false) : text('year', true);
  if (labelled && labelled.year !== parts.year) return text('year', true);
  return text('date', labelled !== null && labelled.month !== parts.month);
}

/**
 * A label that would stick out is pushed to the edge and anchored there: a centre of 10 with a
 * width of 40 gives x 0. The left edge is kept for the test of gaps.
 */
function place(centre: number, width: number, plotWidth: number) {
  if (centre - width / 2 < 0) return { x: 0, left: 0, anchor: 'start' } as const;
  if (centre + width / 2 > plotWidth) return { x: plotWidth, left: plotWidth - width, anchor: 'end' } as const;
  return { x: centre, left: centre - width / 2, anchor: 'middle' } as const;
}

export function timeTicks(
  times: readonly number[],
  interval: MarketInterval,
  plotWidth: number,
  locale: string,
): TimeTick[] {
  const [first] = times;
  if (first === undefined || !(plotWidth > 0)) return [];
  const unit = chooseUnit(times.at(-1)! - first, INTERVAL_MS[interval], plotWidth);
  const candidates: Array<TimeTick & { left: number }> = [];
  // Stands in for a candle before the first, so the first gets a tick only if a bucket really
  // begins there.
  let previous = localDateParts(first - INTERVAL_MS[interval]);
  let labelled: DateParts | null = null;

  for (const [index, time] of times.entries()) {
    const parts = localDateParts(time);
    if (bucketOf(parts, unit) !== bucketOf(previous, unit)) {
      const { format, major } = chooseText(unit, parts, previous, labelled);
      const label = dateFormat(locale, FORMATS[format]).format(time);
      // An estimate by character count, as nothing is measured here.
      const width = Math.ceil(label.length * 6.1 + 4);
      const centre = (plotWidth / times.length) * (index + 0.5);
      if (width <= plotWidth) candidates.push({ index, width, label, major, ...place(centre, width, plotWidth) });
      labelled = parts;
    }
    previous = parts;
  }

  const kept: typeof candidates = [];
  // Major labels choose first, then the newest; whatever comes too close to a kept one is dropped.
  // The order by index is restored at the end.
  for (const one of candidates.sort((a, b) => Number(b.major) - Number(a.major) || b.index - a.index)) {
    // The larger of the two signed distances, negative when the labels overlap.
    const gapTo = ({ left, width }: typeof one) => Math.max(left - one.left - one.width, one.left - left - width);
    if (kept.every((other) => gapTo(other) >= MIN_GAP_PX)) kept.push(one);
  }
  return kept.sort((a, b) => a.index - b.index);
}
