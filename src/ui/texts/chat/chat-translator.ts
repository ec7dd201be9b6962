// The chat's texts, apart from those of the main window. They follow its language.
import { useEffect, useSyncExternalStore } from 'react';
import type { Lang } from '../../../shared/base/language';
import { useAppStore } from '../../state/store/app-store';
import { createLateDictionary } from '../late-dictionary';
import type { Translator } from '../translator';
import { selectUiLanguage } from '../ui-translator';
import { type ChatDictionary, id } from './id/dictionary';

const texts = createLateDictionary(id, async () => (await import('./en/dictionary')).en, 'hvchat');

export type ChatTranslator = Translator<ChatDictionary>;

const languageInUse = () => selectUiLanguage(useAppStore.getState());

export const hvChatTranslatorFor = texts.translatorsOver((dictionary) => dictionary);

/** For code outside components; ask anew for every text, since the user may switch the language. */
export const getHvChatTranslator = () => hvChatTranslatorFor(languageInUse());

/** Never fails: without its texts the chat stays Indonesian. */
export const loadHvChatEnglish = (lang: Lang = languageInUse()) => texts.load(lang);

export function useHvChatTranslator(): ChatTranslator {
  const lang = useAppStore(selectUiLanguage);
  useEffect(() => void texts.load(lang), [lang]);
  return useSyncExternalStore(texts.onLoaded, () => hvChatTranslatorFor(lang));
}
