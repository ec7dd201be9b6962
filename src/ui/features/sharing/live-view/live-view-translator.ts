// The texts of live view, by their keys within its group.

import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage } from '../../../texts/ui-translator';

export type LiveViewTranslator = ReturnType<typeof translatorFor>;

const translatorFor = namespaceTranslator('liveview');

export const useLiveViewTranslator = () => translatorFor(useAppStore(selectUiLanguage));
export const getLiveViewTranslator = () => translatorFor(selectUiLanguage(useAppStore.getState()));
