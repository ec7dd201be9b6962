// Shortens texts without ever cutting a character in two.
const endsInsideCharacter = (text: string, end: number) => /[\uD800-\uDBFF]/.test(text[end - 1] ?? '');

/** `max` counts UTF-16 units, as limits of messages and schemas do. */
export function clipCodePoints(text: string, max: number): string {
  if (text.length <= max) return text;
  return text.slice(0, endsInsideCharacter(text, max) ? max - 1 : max);
}

/** Shows by "…" that something is missing; the whole is never longer than `max`. */
export const shortenText = (text: string, max: number) =>
  text.length <= max ? text : `${clipCodePoints(text, max - 1)}…`;

/** The same where `max` counts what a reader sees: an emoji is one. */
export function shortenToCharacters(text: string, max: number): string {
  if (text.length <= max) return text;
  const characters = [...text];
  return characters.length <= max ? text : `${characters.slice(0, max - 1).join('')}…`;
}
