// The pages' language: the account's, or before the sign-in the browser's. It is chosen once, before the first paint.
import { type Lang, resolveLang } from '../../../../shared/base/language';
import { en } from './en';
import { id } from './id';

export let lang: Lang = 'en';
export let texts = en;

export function chooseLanguage(ofAccount?: Lang) {
  lang = resolveLang(ofAccount, navigator.language);
  texts = { en, id }[lang];
  document.documentElement.lang = lang;
}

export const formatTime = (at: number | string) =>
  new Date(at).toLocaleString(lang, { dateStyle: 'medium', timeStyle: 'short' });

/** The words for a code from outside, which may be one that these pages do not know. */
export const wordsFor = (table: Record<string, string>, code: string) =>
  Object.hasOwn(table, code) ? table[code] : undefined;
