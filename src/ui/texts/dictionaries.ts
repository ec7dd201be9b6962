// The texts of the main window in both languages.
import type { Lang } from '../../shared/base/language';
import { type Dictionary, id } from './id/dictionary';
import { createLateDictionary } from './late-dictionary';

const texts = createLateDictionary(id, async () => (await import('./en/dictionary')).en, 'i18n');

export const {
  onLoaded: onDictionaryLoaded,
  isLoaded: isDictionaryLoaded,
  load: loadDictionary,
  usableLanguage,
  dictionaryOf,
} = texts;

export const translatorFor = texts.translatorsOver((dictionary) => dictionary);

/** Translators over one group, whose keys begin below it. Call this once for a group, outside components. */
export const namespaceTranslator = <Group extends keyof Dictionary>(group: Group) =>
  texts.translatorsOver((dictionary) => dictionary[group]);

export const accountTranslatorFor = namespaceTranslator('account');

/** How many more chat accounts leave together with the main one. */
export const signedOutCascadeText = (lang: Lang, count: number) =>
  accountTranslatorFor(lang).tp('signOutCascade', count);
