// The texts of team access, by their keys within its group.

import { useAppStore } from '../../../state/store/app-store';
import { namespaceTranslator } from '../../../texts/dictionaries';
import { selectUiLanguage } from '../../../texts/ui-translator';

export type TeamTranslator = ReturnType<typeof translatorFor>;

const translatorFor = namespaceTranslator('team');

export const useTeamTranslator = () => translatorFor(useAppStore(selectUiLanguage));
export const getTeamTranslator = () => translatorFor(selectUiLanguage(useAppStore.getState()));
