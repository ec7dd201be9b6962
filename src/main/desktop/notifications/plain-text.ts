// Texts of pages, made fit for a notification. Lengths count whole characters, so an emoji is never cut in two.
const CONTROL_CHARACTERS = /[\0-\x09\x0b-\x1f\x7f]/g; // all but the line feed

export function truncate(text: string, max: number): string {
  if (text.length <= max) return text;
  const characters = [...text];
  return characters.length <= max ? text : `${characters.slice(0, max - 1).join('')}…`;
}

export const cleanText = (text: string, max: number): string =>
  truncate(text.replace(CONTROL_CHARACTERS, ' ').trim(), max);
