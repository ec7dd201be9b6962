// How the browser judges a word in several languages.

const SCRIPTS: Readonly<Record<string, RegExp>> = {
  ru: /^[\p{Script=Cyrillic}\p{M}'’-]+$/u,
  hi: /^[\p{Script=Devanagari}\p{M}'’-]+$/u,
  ko: /^[\p{Script=Hangul}]+$/u,
};
const LATIN = /^[\p{Script=Latin}\p{M}'’-]+$/u;

/** It leaves out words in another script than the language's, and those with digits. */
export const isCheckedIn = (language: string, word: string): boolean => (SCRIPTS[language] ?? LATIN).test(word);

/** The best of each language first. */
export function mergeSuggestions(found: ReadonlyArray<readonly string[]>): string[] {
  const longest = Math.max(0, ...found.map(({ length }) => length));
  const ranked = Array.from({ length: longest }, (_, rank) => found.flatMap((words) => words[rank] ?? []));
  return [...new Set(ranked.flat())];
}
