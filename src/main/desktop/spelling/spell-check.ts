// Misspelled words are marked in the languages that the person chose, as far as there are dictionaries.
import type { Spelling } from '../../../host/api';
import type { Settings } from '../../../shared/app/settings';

/** For "en-US": the language itself, else "en", else any other kind of English. */
export function chooseSpellLanguages(offered: readonly string[], wanted: readonly string[]): string[] {
  const find = (test: (language: string) => boolean) => offered.find((language) => test(language.toLowerCase()));
  const chosen = wanted.map((language) => {
    const exact = language.toLowerCase();
    const base = exact.split('-')[0]!;
    return (
      find((other) => other === exact) ??
      find((other) => other === base) ??
      find((other) => other.startsWith(`${base}-`))
    );
  });
  return [...new Set(chosen)].filter((language) => language !== undefined);
}

export function applySpellCheck({ spellcheck }: Pick<Settings, 'spellcheck'>, spelling: Spelling) {
  spelling.check(spellcheck.enabled ? chooseSpellLanguages(spelling.languages, spellcheck.languages) : []);
}
