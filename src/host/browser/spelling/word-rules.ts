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

/** Each language gives its best first. The one that comes nearest to the word is probably what the person writes in. */
export function mergeSuggestions(word: string, found: ReadonlyArray<readonly string[]>): string[] {
  const typos = (words: readonly string[]) => countTypos(word, words[0]!).steps;
  const languages = found.filter(({ length }) => length > 0).toSorted((one, other) => typos(one) - typos(other));
  const longest = Math.max(0, ...languages.map(({ length }) => length));
  const ranked = Array.from({ length: longest }, (_, rank) => languages.flatMap((words) => words[rank] ?? []));
  return [...new Set(ranked.flat())];
}
