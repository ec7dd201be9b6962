// Examines a name that someone else has chosen: such a name can imitate one that the reader trusts.
import { LOOKALIKE, STRONG_SET } from './lookalike-letters';

export const RISK_ORDER = ['confusable', 'styled', 'mixed', 'invisible', 'bidi'] as const;
export type LabelRisk = (typeof RISK_ORDER)[number];

export type LabelRiskChar = { char: string; codePoint: string; looksLike: string };

export type LabelCheck = {
  /** The name without what is invisible or turns the text around. May be empty. */
  display: string;
  risks: LabelRisk[];
  /** At most six characters that are worth a look. */
  chars: LabelRiskChar[];
};

const MAX_SHOWN_CHARS = 6;

const BIDI = /^\p{Bidi_Control}$/u;
// The blank Braille pattern counts as a symbol, but shows nothing.
const HIDDEN = /^[\p{Default_Ignorable_Code_Point}\p{Cc}\p{Zl}\p{Zp}\p{Cs}\u2800]$/u;
const LETTER = /^\p{L}$/u;
const ALNUM = /^[\p{L}\p{N}]$/u;
const ASCII_ALNUM = /^[A-Za-z0-9]+$/;
const PICTOGRAPH = /^\p{Extended_Pictographic}$/u;
const EMOJI = /^\p{Emoji}$/u;
const EMOJI_TAIL = /^(?:\p{Emoji_Modifier}|\ufe0e|\ufe0f)$/u;
const IDEOGRAPH = /^\p{Ideographic}$/u;
const MONGOLIAN = /^\p{Script=Mongolian}$/u;
const JOINS = /^[\p{L}\p{M}]$/u;
const NO_JOINER =
  /^[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\p{Script=Armenian}\p{Script=Cherokee}\p{Script=Common}\p{Script=Inherited}]$/u;

/** Scripts whose letters pass for one another. */
const SCRIPTS = [
  ['Latin', /^\p{Script=Latin}$/u],
  ['Cyrillic', /^\p{Script=Cyrillic}$/u],
  ['Greek', /^\p{Script=Greek}$/u],
  ['Armenian', /^\p{Script=Armenian}$/u],
  ['Cherokee', /^\p{Script=Cherokee}$/u],
] as const;

export function checkLabel(name: string): LabelCheck {
  const points = [...name];
  const found = new Set<LabelRisk>();
  const scripts = new Set<string>();
  const foreignLetters: number[] = [];
  const lookalikes = new Map<string, string>();
  const styled = new Map<string, string>();
  let display = '';

  for (const [index, char] of points.entries()) {
    if (BIDI.test(char)) {
      found.add('bidi');
      continue;
    }
    if (HIDDEN.test(char) && !legitHidden(points, index)) {
      found.add('invisible');
      continue;
    }
    display += char;
    const code = char.codePointAt(0)!;
    const plain = styledAs(char);
    if (plain !== null) styled.set(char, plain);
    const script = LETTER.test(char) ? SCRIPTS.find(([, letters]) => letters.test(char))?.[0] : undefined;
    if (script !== undefined) scripts.add(script);
    if (script !== undefined && script !== 'Latin') foreignLetters.push(code);
    const imitated = LOOKALIKE.get(code);
    if (imitated !== undefined) lookalikes.set(char, imitated);
  }

  const imitatesAsWhole = foreignLetters.length >= 2 && foreignLetters.every((code) => STRONG_SET.has(code));
  const isConfusable = scripts.has('Latin') ? lookalikes.size > 0 : imitatesAsWhole;
  if (isConfusable) found.add('confusable');
  if (styled.size > 0) found.add('styled');
  if (scripts.size > 1) found.add('mixed');

  const shown = [...(isConfusable ? lookalikes : []), ...styled].slice(0, MAX_SHOWN_CHARS);
  return {
    display,
    risks: RISK_ORDER.filter((risk) => found.has(risk)),
    chars: shown.map(([char, looksLike]) => ({ char, codePoint: codePointLabel(char), looksLike })),
  };
}

export function displayLabel(name: string): string {
  return checkLabel(name).display;
}

/** Whether an invisible character does its proper work where it stands. */
function legitHidden(points: string[], index: number): boolean {
  const code = points[index]!.codePointAt(0)!;
  const previous = points[index - 1] ?? '';
  const next = points[index + 1] ?? '';
  const lies = (from: number, to: number) => code >= from && code <= to;

  if (code === 0x200d && PICTOGRAPH.test(emojiBase(points, index)) && PICTOGRAPH.test(next)) return true;
  if (lies(0x200c, 0x200d)) return [previous, next].every((char) => JOINS.test(char) && !NO_JOINER.test(char));
  if (lies(0xfe0e, 0xfe0f)) return EMOJI.test(previous);
  if (lies(0xfe00, 0xfe0d) || lies(0xe0100, 0xe01ef)) return IDEOGRAPH.test(previous);
  if (lies(0x180b, 0x180d) || code === 0x180f) return MONGOLIAN.test(previous);
  return false;
}

/** The pictograph that a skin tone or a presentation mark before `index` belongs to. */
function emojiBase(points: string[], index: number): string {
  return points.slice(0, index).findLast((char) => !EMOJI_TAIL.test(char)) ?? '';
}

/** The plain letters or digits behind a decorated, full-width or joined form. */
function styledAs(char: string): string | null {
  if (char < '\u0080' || !ALNUM.test(char)) return null;
  const plain = char.normalize('NFKC');
  return plain !== char && ASCII_ALNUM.test(plain) ? plain : null;
}

function codePointLabel(char: string): string {
  return `U+${char.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`;
}
