// Draws the brand's mark and lettering as SVG text, for pages without scripts.
import {
  DOT_FILL,
  MARK_BANDS,
  MARK_DOT_Y,
  MARK_RIBBON,
  RIBBON_STOPS,
  RIBBON_VECTOR,
  WORDMARK_PATHS,
  WORDMARK_STROKE,
  WORDMARK_VIEWBOX,
} from '../../../../shared/app/brand-shapes';
import type { ResolvedTheme } from '../theme-colors';

/**
 * `accents` holds two gradients as pairs of start and end colour, in the order in which the first
 * and third outlines use them; `text` is the plain colour of the second and fourth.
 */
type Colors = { accents: readonly [readonly [string, string], readonly [string, string]]; text: string };
const WORDMARK_COLORS: Readonly<Record<ResolvedTheme, Colors>> = {
  dark: {
    accents: [
      ['#D8CCFF', '#8B5CF6'],
      ['#8B5CF6', '#22D3EE'],
    ],
    text: '#ECEBF3',
  },
  light: {
    accents: [
      ['#8B5CF6', '#6D28D9'],
      ['#7C3AED', '#0891B2'],
    ],
    text: '#16161D',
  },
};

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
};
/**
 * Replaces in a single pass, so the `&` of an inserted entity is not escaped again: `a<b&c`
 * becomes `a&lt;b&amp;c`. Each character in the pattern needs an entry in `ENTITIES`, or the text
 * "undefined" would appear in its place.
 */
export const escapeXml = (text: string) => text.replace(/[&<>"']/g, (character) => ENTITIES[character]!);

/** Two drawings in one page need different prefixes for their gradients. A bad one would only lose the colours. */
function checkIdPrefix(idPrefix: string) {
  // A letter first, then letters, digits, `_` or `-`: `hvs` passes, while `1a` and the empty
  // string throw. The prefix can thus stand unescaped in an `id` and inside `url(#…)`.
  if (!/^[a-z][\w-]*$/i.test(idPrefix)) throw new Error('idPrefix tidak sah');
}

/**
 * Both class names go into the markup as they are, so they must be plain names. The style sheet of
 * the page has to use the same ones.
 */
export type MarkOptions = {
  surface: ResolvedTheme;
  idPrefix: string;
  size: number;
  ribbonClass: string;
  dotClass: string;
};

export function markSvg({ surface, idPrefix, size, ribbonClass, dotClass }: MarkOptions): string {
  checkIdPrefix(idPrefix);
  // The splash's motion counts the dots of this same band to time its typing, so another band here
  // needs the same change there.
  const { stroke, dotRadius, dots } = MARK_BANDS.l;
  const isDark = surface === 'dark';
  const { x1, y1, x2, y2 } = RIBBON_VECTOR;
  const stops = RIBBON_STOPS.map(
    ({ at, onDark, onLight }) => `<stop offset="${at}" stop-color="${isDark ? onDark : onLight}"/>`,
  );
  // `--i` numbers the dots from 0. The style sheet multiplies it by its stagger times, so that
  // each dot starts a little after the one before.
  const circles = dots.map(
    (x, index) => `<circle class="${dotClass}" style="--i:${index}" cx="${x}" cy="${MARK_DOT_Y}" r="${dotRadius}"/>`,
  );
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="${size}" height="${size}">`,
    `<defs><linearGradient id="${idPrefix}-rib" x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}">${stops.join('')}`,
    '</linearGradient></defs>',
    // A length of 100, so that one dash pattern covers the ribbon exactly.
    `<path class="${ribbonClass}" d="${MARK_RIBBON}" pathLength="100" fill="none" stroke="url(#${idPrefix}-rib)"`,
    ` stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round"/>`,
    `<g fill="${isDark ? DOT_FILL.onDark : DOT_FILL.onLight}">${circles.join('')}</g></svg>`,
  ].join('');
}

export function wordmarkSvg({
  surface,
  idPrefix,
  height,
}: {
  surface: ResolvedTheme;
  idPrefix: string;
  height: number;
}): string {
  checkIdPrefix(idPrefix);
  const box = WORDMARK_VIEWBOX;
  // The width follows from the proportions of the view box, rounded to two decimals: a box of 100
  // by 35 at height 24 would give 68.57.
  const width = Math.round(((height * box.width) / box.height) * 100) / 100;
  const { accents, text } = WORDMARK_COLORS[surface];
  // The index becomes part of the id, and the paths below refer to `-0` and `-1`. The order of
  // `accents` therefore decides which outline gets which gradient.
  const gradients = accents.map(
    ([from, to], index) =>
      `<linearGradient id="${idPrefix}-${index}" x1="0" y1="0" x2="1" y2="1">` +
      `<stop offset="0" stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`,
  );
  const path = (outline: string, stroke: string) => `<path d="${outline}" stroke="${stroke}"/>`;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box.x} ${box.y} ${box.width} ${box.height}"`,
    ` width="${width}" height="${height}" fill="none"><defs>${gradients.join('')}</defs>`,
    `<g stroke-width="${WORDMARK_STROKE}" stroke-linecap="round" stroke-linejoin="round">`,
    path(WORDMARK_PATHS.first, `url(#${idPrefix}-0)`),
    path(WORDMARK_PATHS.second, text),
    path(WORDMARK_PATHS.third, `url(#${idPrefix}-1)`),
    path(WORDMARK_PATHS.fourth, text),
    '</g></svg>',
  ].join('');
}
