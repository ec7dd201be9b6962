// Makes a text from a web page safe to pass on: well formed, and without the marks that turn it around or hide in it.
import { TAG_LETTERS, TURNING } from './invisible-characters';

const LONE_SURROGATES = /\p{Cs}/gu;
const HIDDEN_MARKS = new RegExp(String.raw`[\0${TURNING}${TAG_LETTERS}]`, 'gu');

const withoutHiddenMarks = (text: string) => text.replace(LONE_SURROGATES, '\uFFFD').replace(HIDDEN_MARKS, '');

export const singleLine = (text: string) =>
  withoutHiddenMarks(text)
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim();

/** Of the control characters only line feeds and tabs stay. */
export const multiLine = (text: string) =>
  withoutHiddenMarks(text)
    .replace(/\r\n?/g, '\n')
    .replace(/(?![\n\t])\p{Cc}/gu, '');

/** `max` counts code points. */
export const clipChars = (text: string, max: number) =>
  text.length <= max ? text : [...text.slice(0, 2 * max)].slice(0, max).join('');

/** Empty for anything that is not a text. */
export const printableLabel = (value: unknown, max: number) =>
  typeof value === 'string' ? clipChars(singleLine(value), max).trim() : '';
