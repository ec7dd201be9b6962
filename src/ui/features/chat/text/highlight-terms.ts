// Marks the searched words in a text.
export type HighlightPiece = { readonly v: string; readonly hit: boolean };

/** In lower case, letter by letter as long as before: "İ" alone would grow, and move all that follows. */
const lowerInPlace = (text: string) =>
  Array.from(text, (char) => {
    const lower = char.toLowerCase();
    return lower.length === char.length ? lower : char;
  }).join('');

/** Joined, the pieces are the text. */
export function highlightTerms(text: string, query: string): HighlightPiece[] {
  const searched = lowerInPlace(text);
  const terms = lowerInPlace(query).split(/\s+/).filter(Boolean);
  const places = terms.map((term) => searched.indexOf(term));
  const pieces: HighlightPiece[] = [];
  const add = (from: number, to: number, hit: boolean) => {
    if (to > from) pieces.push({ v: text.slice(from, to), hit });
  };

  let from = 0;
  while (true) {
    for (const [at, place] of places.entries()) {
      if (place >= 0 && place < from) places[at] = searched.indexOf(terms[at]!, from);
    }
    const next = Math.min(...places.filter((place) => place >= 0));
    if (next === Number.POSITIVE_INFINITY) break;
    const end = next + terms[places.indexOf(next)]!.length;
    add(from, next, false);
    add(next, end, true);
    from = end;
  }
  add(from, text.length, false);
  return pieces;
}
