// Decides whether a pattern may be run against page titles: none may take exponential time.
// The scan estimates in how many ways the pattern could match the same text, without ever matching any.

export const MAX_REGEX_CHARS = 256;
/** Only so much of a title is ever matched, so a repetition count above it means nothing. */
export const UNREAD_TITLE_MAX_CHARS = 128;

const LONG_QUANTIFIER_CHOICES = 32; // a repetition with more possible counts than this is long
const MAX_LONG_QUANTIFIERS = 2;
const LONG_QUANTIFIER_WEIGHT = 16;
const MAX_REGEX_BRANCH_COST = 1_024;
const PATHS_CAP = 2 ** 40;

export const REGEX_PROBLEM_TEXT = {
  too_long: `pola lebih dari ${MAX_REGEX_CHARS} karakter`,
  syntax: 'regex tidak valid',
  backreference: 'rujukan balik (\\1, \\k<…>) bisa membekukan aplikasi',
  lookaround: 'lookahead/lookbehind ((?=, (?!, (?<=, (?<!) bisa membekukan aplikasi',
  nested_quantifier: 'pola kuantifier bersarang (mis. (a+)+) bisa membekukan aplikasi',
  repeated_alternation: 'alternasi di dalam grup berulang (mis. (a|aa)+) bisa membekukan aplikasi',
  long_quantifiers: 'lebih dari 2 kuantifier panjang (*, +, {n,}, rentang > 32) bisa membekukan aplikasi',
  too_many_paths: 'pola terlalu banyak cabang (alternasi/opsional berderet) bisa membekukan aplikasi',
} as const;
export type RegexProblemCode = keyof typeof REGEX_PROBLEM_TEXT;

/** Null when the pattern is safe. */
export function checkRegex(pattern: string): { code: RegexProblemCode; message: string } | null {
  if (pattern.length > MAX_REGEX_CHARS) return { code: 'too_long', message: REGEX_PROBLEM_TEXT.too_long };
  try {
    new RegExp(pattern);
  } catch (error) {
    return { code: 'syntax', message: error instanceof Error ? error.message : REGEX_PROBLEM_TEXT.syntax };
  }
  const code = findRisk(pattern);
  return code === null ? null : { code, message: REGEX_PROBLEM_TEXT[code] };
}

export const regexProblem = (pattern: string): string | null => checkRegex(pattern)?.message ?? null;

type GroupRisk = 'nested_quantifier' | 'repeated_alternation';
type Atom = { paths: number; isGroup: boolean; risk: GroupRisk | null };

const SEVERAL = 'several'; // longer than any single character, so it never equals one

/** The whole pattern, or one open group. */
type Frame = {
  /** Paths of the finished alternatives, and of the current one. */
  done: number;
  current: number;
  /** The latest atom. A repetition may still change it, so it is not yet in `current`. */
  last: Atom | null;
  alternatives: number;
  /** One literal character per finished alternative; null once an alternative was anything else. */
  characters: string[] | null;
  /** The literal character that is the whole current alternative: '' before it, SEVERAL after more. */
  character: string;
  /** A repetition with a variable count stands in here, or deeper. */
  isQuantified: boolean;
  /** A group further in has alternatives that can match the same text. */
  isOverlapping: boolean;
};

const openFrame = (): Frame => ({
  done: 0,
  current: 1,
  last: null,
  alternatives: 0,
  characters: [],
  character: '',
  isQuantified: false,
  isOverlapping: false,
});

const cap = (paths: number) => Math.min(paths, PATHS_CAP);

function settle(frame: Frame) {
  frame.current = cap(frame.current * (frame.last?.paths ?? 1));
  frame.last = null;
}

function endAlternative(frame: Frame) {
  settle(frame);
  frame.done = cap(frame.done + frame.current);
  frame.current = 1;
  frame.alternatives += 1;
  if (frame.character.length === 1) frame.characters?.push(frame.character);
  else frame.characters = null;
  frame.character = '';
}

function addAtom(frame: Frame, literal: string) {
  settle(frame);
  frame.last = { paths: 1, isGroup: false, risk: null };
  frame.character = frame.character === '' && literal !== '' ? literal : SEVERAL;
}

function areDistinct(characters: readonly string[]): boolean {
  const taken = new Set<string>();
  for (const character of characters) {
    const forms = [character, character.toLowerCase(), character.toUpperCase()];
    if (forms.some((form) => taken.has(form))) return false;
    for (const form of forms) taken.add(form);
  }
  return true;
}

/** Ends a group and hands it to the frame around it as one atom. */
function closeGroup(group: Frame, parent: Frame) {
  endAlternative(group);
  const hasAlternatives = group.alternatives > 1;
  const isSimple = hasAlternatives && group.characters !== null && areDistinct(group.characters);
  const isOverlapping = group.isOverlapping || (hasAlternatives && !isSimple);
  parent.isQuantified ||= group.isQuantified;
  parent.isOverlapping ||= isOverlapping;
  settle(parent);
  parent.last = {
    paths: isSimple ? 1 : group.done,
    isGroup: true,
    risk: group.isQuantified ? 'nested_quantifier' : isOverlapping ? 'repeated_alternation' : null,
  };
  parent.character = SEVERAL;
}

type Repetition = { min: number; max: number };
const REPETITION = /(?:([*+?])|\{(\d+)(?:(,)(\d*))?\})\??/y;

function readRepetition([, sign, from, comma, to]: RegExpExecArray): Repetition {
  if (sign) return { min: sign === '+' ? 1 : 0, max: sign === '?' ? 1 : Number.POSITIVE_INFINITY };
  const min = Number(from);
  if (!comma) return { min, max: min };
  return { min, max: to ? Number(to) : Number.POSITIVE_INFINITY };
}

/** Applies a repetition to the latest atom of the frame. */
function repeat(frame: Frame, atom: Atom, { min, max }: Repetition): { isLong: boolean; risk: GroupRisk | null } {
  if (min !== max) frame.isQuantified = true;
  frame.character = SEVERAL;
  const choices = Math.max(1, Math.min(max, UNREAD_TITLE_MAX_CHARS) - Math.min(min, UNREAD_TITLE_MAX_CHARS) + 1);
  const isLong = max === Number.POSITIVE_INFINITY || choices > LONG_QUANTIFIER_CHOICES;
  if (max > 1 && atom.risk) return { isLong, risk: atom.risk };

  if (max > 1 || !atom.isGroup) atom.paths = isLong ? 1 : choices;
  else if (max === 0) atom.paths = 1;
  else if (min === 0) atom.paths = cap(atom.paths + 1);
  return { isLong, risk: null };
}

/** The position behind a character class that opens at `start`. */
function skipClass(pattern: string, start: number): number {
  let at = start + 1;
  if (pattern[at] === '^') at += 1;
  while (at < pattern.length && pattern[at] !== ']') at += pattern[at] === '\\' ? 2 : 1;
  return at + 1;
}

function findRisk(pattern: string): RegexProblemCode | null {
  const frames = [openFrame()];
  let longRepetitions = 0;
  let at = 0;

  while (at < pattern.length) {
    const top = frames[frames.length - 1]!;

    REPETITION.lastIndex = at;
    const repetition = REPETITION.exec(pattern);
    if (repetition) {
      at = REPETITION.lastIndex;
      if (!top.last) continue;
      const { isLong, risk } = repeat(top, top.last, readRepetition(repetition));
      if (risk) return risk;
      if (isLong) longRepetitions += 1;
      continue;
    }

    const character = pattern[at]!;
    if (character === '\\') {
      const escaped = pattern[at + 1] ?? '';
      if (/[1-9k]/.test(escaped)) return 'backreference';
      addAtom(top, /[a-z0-9]/i.test(escaped) ? '' : escaped);
      at += 2;
    } else if (character === '[') {
      addAtom(top, '');
      at = skipClass(pattern, at);
    } else if (character === '(') {
      if (/^\(\?<?[=!]/.test(pattern.slice(at, at + 4))) return 'lookaround';
      if (pattern[at + 1] === '?') {
        const end = pattern.indexOf(pattern[at + 2] === '<' ? '>' : ':', at);
        if (end < 0) return 'syntax';
        at = end;
      }
      settle(top);
      top.character = SEVERAL;
      frames.push(openFrame());
      at += 1;
    } else if (character === ')') {
      frames.pop();
      const parent = frames[frames.length - 1];
      if (!parent) return 'syntax';
      closeGroup(top, parent);
      at += 1;
    } else if (character === '|') {
      endAlternative(top);
      at += 1;
    } else {
      addAtom(top, '.^$'.includes(character) ? '' : character);
      at += 1;
    }
  }

  const whole = frames[0]!;
  if (frames.length > 1) return 'syntax';
  endAlternative(whole);
  if (longRepetitions > MAX_LONG_QUANTIFIERS) return 'long_quantifiers';
  return whole.done * LONG_QUANTIFIER_WEIGHT ** longRepetitions > MAX_REGEX_BRANCH_COST ? 'too_many_paths' : null;
}
