// Which language the page speaks, and the translators for it.
import type { Lang } from '../../shared/base/language';
import type { AppState } from '../state/store/app-state';
import { useAppStore } from '../state/store/app-store';
import { accountTranslatorFor, translatorFor, usableLanguage } from './dictionaries';

/**
 * The page's own rule. The core reads the same setting, but the system's locale from elsewhere: the browser may write
 * blanks around it, and any locale that begins with "id" means Indonesian here.
 */
export function resolveLang(setting: unknown, locale: string): Lang {
  if (setting === 'id' || setting === 'en') return setting;
  return /^(id|in$|in-)/.test(locale.trim().toLowerCase()) ? 'id' : 'en';
}

/** The language of the page's own browser, for screens that cannot know the user's setting. */
export const bootLanguage = (): Lang => resolveLang('system', navigator.language ?? '');

export const requestedUiLanguage = ({ settings, appInfo }: Pick<AppState, 'settings' | 'appInfo'>) =>
  resolveLang(settings.language, appInfo.locale);

export const selectUiLanguage = (state: Pick<AppState, 'settings' | 'appInfo'>) =>
  usableLanguage(requestedUiLanguage(state));

export const useTranslator = () => translatorFor(useAppStore(selectUiLanguage));
export const useAccountTranslator = () => accountTranslatorFor(useAppStore(selectUiLanguage));

/** For code outside components; ask anew for every text, since the user may switch the language. */
export const getTranslator = () => translatorFor(selectUiLanguage(useAppStore.getState()));
