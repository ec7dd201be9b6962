// The texts of both languages. Indonesian is part of the page; English is fetched when it is first needed, and until
// then Indonesian stands in for it.
import { createEvent } from '../../shared/base/event';
import type { Lang } from '../../shared/base/language';
import { reportUiError } from '../state/bridge/error-report';
import { type Dictionary, id } from './id/dictionary';
import { createTranslator, type Translator } from './translator';

const loaded = new Map<Lang, Dictionary>([['id', id]]);
const loading = new Map<Lang, Promise<boolean>>();
const dictionaryLoaded = createEvent<Lang>((error) => console.error('[i18n] pendengar kamus gagal', error));

export const onDictionaryLoaded = dictionaryLoaded.on;
export const isDictionaryLoaded = (lang: Lang) => loaded.has(lang);
/** The language whose texts are there. */
export const usableLanguage = (lang: Lang): Lang => (loaded.has(lang) ? lang : 'id');
export const dictionaryOf = (lang: Lang): Dictionary => loaded.get(lang) ?? id;

async function load(lang: Lang): Promise<boolean> {
  try {
    const { en } = await import('./en/dictionary');
    loaded.set(lang, en);
  } catch (error) {
    console.error(`[i18n] kamus ${lang} gagal dimuat; memakai id`, error);
    reportUiError('promise', error);
    return false;
  } finally {
    loading.delete(lang); // a failed load is tried again at the next need
  }
  dictionaryLoaded.emit(lang);
  return true;
}

/** Answers whether the texts are there now; never fails. */
export function loadDictionary(lang: Lang): Promise<boolean> {
  if (loaded.has(lang)) return Promise.resolve(true);
  const running = loading.get(lang) ?? load(lang);
  loading.set(lang, running);
  return running;
}

/** One translator for each usable language, so that a stand-in is never kept as the real one. */
function translatorsOver<Tree extends object>(pick: (dictionary: Dictionary) => Tree) {
  const made = new Map<Lang, Translator<Tree>>();
  return (lang: Lang): Translator<Tree> => {
    const usable = usableLanguage(lang);
    const translator = made.get(usable) ?? createTranslator(usable, pick(dictionaryOf(usable)));
    made.set(usable, translator);
    return translator;
  };
}

export const translatorFor = translatorsOver((dictionary) => dictionary);

/** Translators over one group, whose keys begin below it. Call this once for a group, outside components. */
export const namespaceTranslator = <Group extends keyof Dictionary>(group: Group) =>
  translatorsOver((dictionary) => dictionary[group]);

export const accountTranslatorFor = namespaceTranslator('account');

/** How many more chat accounts leave together with the main one. */
export const signedOutCascadeText = (lang: Lang, count: number) =>
  accountTranslatorFor(lang).tp('signOutCascade', count);
