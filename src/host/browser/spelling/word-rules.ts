// How a word is judged in several languages.
import countTypos from 'damerau-levenshtein';

const SCRIPTS: Readonly<Record<string, RegExp>> = {
  ru: /^[\p{Script=Cyrillic}\p{M}'’-]+$/u,
  hi: /^[\p{Script=Devanagari}\p{M}'’-]+$/u,
  ko: /^[\p{Script=Hangul}]+$/u,
};
const LATIN = /^[\p{Script=Latin}\p{M}'’-]+$/u;

/** The browser leaves out words in another script than the language's, and those with digits. */
export const isCheckedIn = (language: string, word: string): boolean => (SCRIPTS[language] ?? LATIN).test(word);

/** Each dictionary gives its best first. But people seldom miss a word's first letter: "address" for "adress", not "dress". */
function nearestFirst(word: string, suggestions: readonly string[]): readonly string[] {
  const initial = word.charAt(0).toLowerCase();
  const typos = (suggestion = '') => countTypos(word, suggestion).steps;
  const nearest = suggestions.find(
    (one) => one.toLowerCase().startsWith(initial) && typos(one) <= typos(suggestions[0]),
  );
  return nearest ? [nearest, ...suggestions.filter((one) => one !== nearest)] : suggestions;
}

/**
 * The language that comes nearest to the word is probably what the person writes in. Of two that are equally near, it is
 * the one with the longer word: letters are sooner left out than added.
 */
export function mergeSuggestions(word: string, found: ReadonlyArray<readonly string[]>): string[] {
  const languages = found
    .filter(({ length }) => length > 0)
    .map((suggestions) => nearestFirst(word, suggestions))
    .toSorted(
      ([one = ''], [other = '']) =>
        countTypos(word, one).steps - countTypos(word, other).steps || other.length - one.length,
    );
  const longest = Math.max(0, ...languages.map(({ length }) => length));
  const ranked = Array.from({ length: longest }, (_, rank) => languages.flatMap((words) => words[rank] ?? []));
  return [...new Set(ranked.flat())];
}
