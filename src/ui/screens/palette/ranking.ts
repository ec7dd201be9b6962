// How well a text fits what was typed into the palette. Where letters have accents or capitals does not matter.

/** The kinds of match, from the best to the weakest. */
const PALETTE_SCORES = {
  exact: 1,
  prefix: 0.9,
  word: 0.85,
  wordPrefix: 0.75,
  allWords: 0.7,
  substring: 0.5,
  /** Times how close together the letters lie. */
  scattered: 0.4,
} as const;
const MIN_FUZZY_DENSITY = 0.5;

export const normalizeSearchText = (text: string) =>
  text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase().replace(/\s+/g, ' ').trim();

const searchWords = (text: string): string[] => text.match(/[\p{L}\p{N}]+/gu) ?? [];
const isLetter = (character: string | undefined) => character !== undefined && /[\p{L}\p{N}]/u.test(character);

/** How far the letters, in their order, reach from `start`; null when one of them is missing. */
function spanFrom(text: string, start: number, letters: string): number | null {
  let end = start;
  for (const letter of letters.split('')) {
    const found = text.indexOf(letter, end);
    if (found < 0) return null;
    end = found + 1;
  }
  return end - start;
}

/** "wtsp" for "whatsapp": the letters begin with a word and lie close together. */
function fuzzyScore(text: string, query: string): number {
  const letters = searchWords(query).join('');
  if (letters === '') return 0;
  let best = 0;
  for (let start = text.indexOf(letters[0]!); start >= 0; start = text.indexOf(letters[0]!, start + 1)) {
    if (isLetter(text[start - 1])) continue;
    const span = spanFrom(text, start, letters);
    if (span === null) break; // a later start has even fewer letters after it
    best = Math.max(best, letters.length / span);
  }
  return best >= MIN_FUZZY_DENSITY ? PALETTE_SCORES.scattered * best : 0;
}

/** 0 to 1. The query is normalised already. */
export function paletteScore(text: string, query: string): number {
  const own = normalizeSearchText(text);
  if (own === '' || query === '') return 0;
  if (own === query) return PALETTE_SCORES.exact;
  if (own.startsWith(query)) return PALETTE_SCORES.prefix;

  const words = searchWords(own);
  const wanted = searchWords(query);
  if (wanted.length === 1 && words.includes(query)) return PALETTE_SCORES.word;
  if (wanted.length === 1 && words.some((word) => word.startsWith(query))) return PALETTE_SCORES.wordPrefix;
  // "wa toko" for "WhatsApp Toko": each word may be shortened in its own way.
  const isShortFor = (part: string, word: string) => word.startsWith(part) || fuzzyScore(word, part) > 0;
  const isThere = (part: string) => words.some((word) => isShortFor(part, word));
  if (wanted.length > 1 && wanted.every(isThere)) return PALETTE_SCORES.allWords;
  return own.includes(query) ? PALETTE_SCORES.substring : fuzzyScore(own, query);
}

type Searchable = { label: string; keywords?: readonly string[] };

/** The best first; those that fit equally well stay in their order. Without a query all stay. */
export function rankPaletteEntries<Entry extends Searchable>(
  entries: readonly Entry[],
  typed: string,
): readonly Entry[] {
  const query = normalizeSearchText(typed);
  if (query === '') return entries;
  return entries
    .map((entry) => ({
      entry,
      score: Math.max(...[entry.label, ...(entry.keywords ?? [])].map((text) => paletteScore(text, query))),
    }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ entry }) => entry);
}
