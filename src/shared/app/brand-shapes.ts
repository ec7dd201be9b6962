// The drawing of the brand, in a square of 100 by 100. The lettering has a view box of its own.
export type MarkDetail = 'l' | 'm' | 's' | 'xs';

/** A speech bubble from one stroke: an open circle with a tail. */
export const MARK_RIBBON = 'M69.45 28A28 28 0 1 0 63.66 69.21L71 85L81 63';

/** Small marks have a thicker stroke and wider dots; the smallest has none. */
export const MARK_BANDS = {
  l: { stroke: 9, dotRadius: 4.1, dots: [35.5, 48, 60.5] },
  m: { stroke: 10.5, dotRadius: 4, dots: [35, 48, 61] },
  s: { stroke: 12, dotRadius: 4.1, dots: [34, 48, 62] },
  xs: { stroke: 13, dotRadius: 0, dots: [] },
} as const satisfies Record<MarkDetail, { stroke: number; dotRadius: number; dots: readonly number[] }>;
export const MARK_DOT_Y = 46;

export function markDetailForSize(size: number): MarkDetail {
  if (!Number.isFinite(size) || size >= 44) return 'l';
  if (size >= 27) return 'm';
  return size >= 19 ? 's' : 'xs';
}

export const TILE = {
  radius: 24,
  gradient: ['#2A2170', '#0D0B22'],
  highlight: { color: '#FFFFFF', opacity: 0.1 },
  rim: { color: '#C4B5FD', opacity: 0.16, width: 1 },
} as const;

export const RIBBON_VECTOR = { x1: 0.1, y1: 0.05, x2: 0.9, y2: 0.95 } as const;
export const RIBBON_STOPS = [
  { at: 0, onDark: '#D8CCFF', onLight: '#A78BFA' },
  { at: 0.45, onDark: '#8B5CF6', onLight: '#7C3AED' },
  { at: 1, onDark: '#22D3EE', onLight: '#0891B2' },
] as const;
export const DOT_FILL = { onDark: '#EEEAFF', onLight: '#4C3A8F' } as const;

/** The ribbon draws itself, the dots pop in one by one, and then go up and down in turn as if somebody were typing. */
export const MARK_MOTION = {
  drawDelayMs: 80,
  drawMs: 900,
  drawEase: 'cubic-bezier(.65,0,.35,1)',
  popDelayMs: 820,
  popMs: 280,
  popStaggerMs: 90,
  popEase: 'cubic-bezier(.34,1.56,.64,1)',
  typePeriodMs: 1_200,
  typeStaggerMs: 150,
  typeLift: 3,
} as const;

export const WORDMARK_VIEWBOX = { x: -12, y: -12, width: 1222, height: 224 } as const;
export const WORDMARK_STROKE = 18;
/** "H", "al", "v", "ana": the first and the third in the brand's colours. */
export const WORDMARK_PATHS = {
  first: 'M9 9V191M141 9V191M9 100H141',
  second: 'M343 68V191M343 130A66 61 0 1 1 211 130A66 61 0 1 1 343 130M411 9V191',
  third: 'M470 69L533 191L596 69',
  fourth:
    'M787 68V191M787 130A66 61 0 1 1 655 130A66 61 0 1 1 787 130' +
    'M859 68V191M859 130A62 61 0 0 1 983 130V191' +
    'M1187 68V191M1187 130A66 61 0 1 1 1055 130A66 61 0 1 1 1187 130',
} as const;
