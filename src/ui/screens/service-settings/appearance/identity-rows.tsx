// What the site is told about its visitor: the browser, and the language.
import { ACCEPT_LANGUAGE_PRESETS, checkAcceptLanguage } from '../../../logic/model/site-languages';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { PresetRow, type StoredChoice } from './preset-row';
import { userAgentPresets, userAgentProblem } from './user-agents';

/**
 * Adds the browser list, the texts and the check to the stored choice, and leaves picking, typing
 * and saving to PresetRow.
 */
export function UserAgentRow(choice: StoredChoice) {
  const { t } = useTranslator();
  // The Chrome and Edge presets carry this version, so the list has to be built while rendering
  // and not once for the module.
  const engineVersion = useAppStore((state) => state.appInfo.chrome);
  return (
    <PresetRow
      {...choice}
      showsValue
      label={t('serviceSettings.appearance.userAgent')}
      description={t('serviceSettings.appearance.userAgentBody')}
      defaultLabel={t('serviceSettings.appearance.userAgentDefault')}
      presets={userAgentPresets(engineVersion)}
      customLabel={t('serviceSettings.appearance.userAgentCustom')}
      field={{
        label: t('serviceSettings.appearance.userAgentCustomLabel'),
        placeholder: 'Mozilla/5.0 …',
        // The name of the problem is the last part of the text key, so a new problem in
        // userAgentProblem needs a text as well. Null passes through the && and means that the
        // text is fine.
        validate(text) {
          const problem = userAgentProblem(text);
          return problem && t(`serviceSettings.appearance.userAgentErrors.${problem}`);
        },
      }}
    />
  );
}

/**
 * The presets do not change while the program runs, so one list serves all renders. The hint
 * carries the language value itself, and the row below does not ask for showsValue.
 */
const LANGUAGES = ACCEPT_LANGUAGE_PRESETS.map((preset) => ({ ...preset, hint: preset.value }));

export function SiteLanguageRow(choice: StoredChoice) {
  const { t } = useTranslator();
  return (
    <PresetRow
      {...choice}
      label={t('serviceSettings.appearance.language')}
      description={t('serviceSettings.appearance.languageBody')}
      defaultLabel={t('serviceSettings.appearance.languageDefault')}
      presets={LANGUAGES}
      customLabel={t('network.editor.languageCustom')}
      field={{
        label: t('network.editor.languageCustomLabel'),
        placeholder: t('network.editor.languageCustomPlaceholder'),
        // Only 'tooLong' has a message of its own; every other problem is reported as an invalid
        // language.
        validate(text) {
          const problem = checkAcceptLanguage(text);
          return problem && t(`network.editor.errors.${problem === 'tooLong' ? 'languageTooLong' : 'languageInvalid'}`);
        },
      }}
    />
  );
}
