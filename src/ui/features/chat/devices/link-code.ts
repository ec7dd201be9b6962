// The 20 digits that a new device shows, as they are typed or pasted here.
import type { ChatTranslator } from '../../../texts/chat/chat-translator';

export const LINK_CODE_DIGITS = 20;
/** More are kept than a code has, so that too long a paste can be told. */
const MAX_DIGITS = LINK_CODE_DIGITS + 12;

/** `stray`: there was other text than digits and what may stand between them. */
export type LinkCodeInput = { readonly digits: string; readonly stray: boolean };
export type LinkCodeProblem = 'long' | 'stray' | 'short';

const SEPARATOR = /[\s\-\u2010-\u2015.,_/\u00b7\u2022]/;
/** The first digit of each script whose digits are read. */
const ZEROS = [0x30, 0x660, 0x6f0];

function digitOf(char: string): string {
  const code = char.codePointAt(0)!;
  const zero = ZEROS.find((first) => code >= first && code < first + 10);
  return zero === undefined ? '' : String(code - zero);
}

export function readLinkCodeDigits(text: string): LinkCodeInput {
  const chars = [...text.normalize('NFKC')];
  return {
    digits: chars.map(digitOf).join('').slice(0, MAX_DIGITS),
    stray: chars.some((char) => digitOf(char) === '' && !SEPARATOR.test(char)),
  };
}

export const formatLinkCode = (digits: string) => digits.match(/.{1,4}/g)?.join(' ') ?? '';

export function linkCodeProblem({ digits, stray }: LinkCodeInput): LinkCodeProblem | null {
  if (digits.length === LINK_CODE_DIGITS) return null;
  if (digits.length > LINK_CODE_DIGITS) return 'long';
  return stray ? 'stray' : 'short';
}

/** Just behind the n-th digit. */
export function caretAfterDigits(text: string, count: number): number {
  let seen = 0;
  for (let at = 0; at < text.length; at++) {
    if (seen >= count) return at;
    if (/\d/.test(text[at]!)) seen++;
  }
  return count <= 0 ? 0 : text.length;
}

type Edit = { readonly input: LinkCodeInput; readonly text: string; readonly caret: number };

/** What the field holds after a change. Deleting only the space between two groups deletes the digit beside it. */
export function editLinkCode(before: string, typed: string, selection: number | null, inputType: string): Edit {
  const { digits: read, stray } = readLinkCodeDigits(typed);
  let caretDigits = readLinkCodeDigits(typed.slice(0, selection ?? typed.length)).digits.length;
  let digits = read;
  if (read === before && typed.length < formatLinkCode(before).length) {
    const isForward = inputType === 'deleteContentForward';
    const at = isForward ? caretDigits : caretDigits - 1;
    if (at >= 0) digits = read.slice(0, at) + read.slice(at + 1);
    if (!isForward) caretDigits = Math.max(0, caretDigits - 1);
  }
  const text = formatLinkCode(digits);
  return { input: { digits, stray }, text, caret: caretAfterDigits(text, caretDigits) };
}

export function linkCodeHint({ t, tp }: ChatTranslator, input: LinkCodeInput): { text: string; isProblem: boolean } {
  const problem = linkCodeProblem(input);
  const count = input.digits.length;
  if (problem === 'long') return { text: tp('settings.linkTooLong', count - LINK_CODE_DIGITS), isProblem: true };
  if (problem === 'stray') return { text: t('settings.linkDigitsOnly'), isProblem: true };
  if (count === 0) return { text: t('settings.linkCodeHint'), isProblem: false };
  return {
    text: problem === null ? t('settings.linkComplete') : t('settings.linkCount', { count }),
    isProblem: false,
  };
}
