// Shortens texts without ever cutting a character in two. Lengths are in UTF-16 units.
const endsInsideCharacter = (text: string, end: number) => /[\uD800-\uDBFF]/.test(text[end - 1] ?? '');

export function cutText(text: string, max: number): string {
  if (text.length <= max) return text;
  return text.slice(0, endsInsideCharacter(text, max) ? max - 1 : max);
}

/** Shows by "…" that something is missing; the whole is never longer than `max`. */
export const shortenText = (text: string, max: number) => (text.length <= max ? text : `${cutText(text, max - 1)}…`);
