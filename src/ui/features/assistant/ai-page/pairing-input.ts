// Makes a clean pairing code of whatever is typed or pasted, and keeps the caret where the user expects it.
import { CODE_ALPHABET, CODE_LEN } from '../../../../shared/online/hub-contract';

const HALF = CODE_LEN / 2;
const SEPARATOR = /[- \t\n\r\u00a0\u2010-\u2014]/;

export function normalizePairingInput(text: string, caret = text.length) {
  const keptOf = (part: string) =>
    [...part.toUpperCase()].filter((one) => CODE_ALPHABET.includes(one)).slice(0, CODE_LEN);
  const normalized = keptOf(text).join('');
  const beforeCaret = keptOf(text.slice(0, caret)).length;
  return {
    normalized,
    value: normalized.length > HALF ? `${normalized.slice(0, HALF)}-${normalized.slice(HALF)}` : normalized,
    caret: beforeCaret > HALF ? beforeCaret + 1 : beforeCaret,
    complete: normalized.length === CODE_LEN,
    /** Something was dropped that the user meant as a part of the code. */
    rejected: [...text.toUpperCase()].some((one) => !CODE_ALPHABET.includes(one) && !SEPARATOR.test(one)),
  };
}
export type PairingInput = ReturnType<typeof normalizePairingInput>;
