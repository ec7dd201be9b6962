// Texts of pages, made fit for a notification. Lengths count whole characters, so an emoji is never cut in two.
import { shortenToCharacters } from '../../../shared/base/cut-text';

const CONTROL_CHARACTERS = /[\0-\x09\x0b-\x1f\x7f]/g; // all but the line feed

export const cleanText = (text: string, max: number): string =>
  shortenToCharacters(text.replace(CONTROL_CHARACTERS, ' ').trim(), max);
