// The texts of calls and devices, by their keys within their group.
import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage } from '../../../texts/ui-translator';

export type CallsTranslator = ReturnType<typeof translatorFor>;

const translatorFor = namespaceTranslator('calls');

export const useCallsTranslator = () => translatorFor(useAppStore(selectUiLanguage));
export const getCallsTranslator = () => translatorFor(selectUiLanguage(useAppStore.getState()));
