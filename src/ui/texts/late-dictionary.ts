// The texts of a part of the page in both languages. Indonesian comes with that part; English is fetched when it is first
// needed, and until then Indonesian stands in for it.
import { createEvent } from '../../shared/base/event';
import type { Lang } from '../../shared/base/language';
import { reportUiError } from '../state/bridge/error-report';
import { createTranslator, type Translator } from './translator';

/** `scope` begins the lines that this writes to the console. */
export function createLateDictionary<Dictionary extends object>(
  id: Dictionary,
  fetchEnglish: () => Promise<Dictionary>,
  scope: string,
) {
  const loaded = new Map<Lang, Dictionary>([['id', id]]);
  const loading = new Map<Lang, Promise<boolean>>();
  const arrived = createEvent<Lang>((error) => console.error(`[${scope}] pendengar kamus gagal`, error));

  async function fetch(lang: Lang): Promise<boolean> {
    try {
      loaded.set(lang, await fetchEnglish());
    } catch (error) {
      console.error(`[${scope}] kamus ${lang} gagal dimuat; memakai id`, error);
      reportUiError('promise', error);
      return false;
    } finally {
      loading.delete(lang); // a failed load is tried again at the next need
    }
    arrived.emit(lang);
    return true;
  }

  const isLoaded = (lang: Lang) => loaded.has(lang);
  const usableLanguage = (lang: Lang): Lang => (isLoaded(lang) ? lang : 'id');
  const dictionaryOf = (lang: Lang): Dictionary => loaded.get(lang) ?? id;

  return Object.freeze({
    onLoaded: arrived.on,
    isLoaded,
    /** The language whose texts are there. */
    usableLanguage,
    dictionaryOf,

    /** Answers whether the texts are there now; never fails. All who ask share one load. */
    load(lang: Lang): Promise<boolean> {
      if (isLoaded(lang)) return Promise.resolve(true);
      const running = loading.get(lang) ?? fetch(lang);
      loading.set(lang, running);
      return running;
    },

    /** One translator for each usable language, so that a stand-in is never kept as the real one. */
    translatorsOver<Tree extends object>(pick: (dictionary: Dictionary) => Tree) {
      const made = new Map<Lang, Translator<Tree>>();
      return (lang: Lang): Translator<Tree> => {
        const usable = usableLanguage(lang);
        const translator = made.get(usable) ?? createTranslator(usable, pick(dictionaryOf(usable)));
        made.set(usable, translator);
        return translator;
      };
    },
  });
}
