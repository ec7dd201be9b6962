// The texts of the privacy screen, by their keys within its group.
import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage } from '../../../texts/ui-translator';

const translatorFor = namespaceTranslator('privacyScreen');

export const usePrivacyScreenTranslator = () => translatorFor(useAppStore(selectUiLanguage));
