// The texts of screen sharing, by their keys within their group.
import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage } from '../../../texts/ui-translator';

const translatorFor = namespaceTranslator('screenShare');

export const useScreenShareTranslator = () => translatorFor(useAppStore(selectUiLanguage));
export const getScreenShareTranslator = () => translatorFor(selectUiLanguage(useAppStore.getState()));
