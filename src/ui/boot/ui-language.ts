// Keeps the texts of the language in use loaded.

import { toast } from '../logic/toasts/toast-queue';
import { useAppStore } from '../state/store/app-store';
import { isDictionaryLoaded, loadDictionary, onDictionaryLoaded } from '../texts/dictionaries';
import { getTranslator, requestedUiLanguage } from '../texts/ui-translator';

export const isUiLanguageReady = () => isDictionaryLoaded(requestedUiLanguage(useAppStore.getState()));

/** Never fails: without its texts the page stays Indonesian and says so. */
export async function ensureUiLanguage() {
  if (await loadDictionary(requestedUiLanguage(useAppStore.getState()))) return;
  toast.error(getTranslator().t('boot.chunkFailed'), undefined, { id: 'lang-chunk-failed' });
}

export function watchUiLanguage() {
  // A new dictionary changes no value in the store, yet everybody who reads the language must look again.
  onDictionaryLoaded(() => useAppStore.setState({}));
  useAppStore.subscribe((state, previous) => {
    if (requestedUiLanguage(state) !== requestedUiLanguage(previous)) void ensureUiLanguage();
  });
}
