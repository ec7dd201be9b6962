// What the main window's page reads and changes of the settings, and what it hears of them.
import { CoreError } from '../../shared/core-error';
import type { Lang } from '../../shared/language';
import type { UiPartsOf } from '../core/requests/ui-parts';
import { t } from '../texts/texts';
import { guardSettingsPatch, type SettingsReferences } from '../workspaces/references';
import type { SettingsService } from './settings-service';

export type SettingsUiPartDeps = {
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  references: SettingsReferences;
  /** The settings are the first thing that a new page reads. */
  onPageStarts: () => void;
  lang: () => Lang;
};

export const settingsUiPart = ({
  settings,
  references,
  onPageStarts,
  lang,
}: SettingsUiPartDeps): UiPartsOf<'settings'> => ({
  settings: {
    requests: {
      'settings:get'() {
        onPageStarts();
        return settings.get();
      },
      'settings:update'(patch) {
        const guarded = guardSettingsPatch(patch, references);
        if (guarded.ok) return settings.update(guarded.patch);
        throw new CoreError('invalid_argument', t(lang(), 'err.settingRef', { field: guarded.field }));
      },
    },
    events: { 'settings:changed': settings.onChange },
  },
});
