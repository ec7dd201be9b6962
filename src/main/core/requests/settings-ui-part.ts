// What the main window's page reads and changes of the settings, and what it hears of them.
import { CoreError } from '../../../shared/base/core-error';
import type { Lang } from '../../../shared/base/language';
import type { SettingsService } from '../../base/settings/settings-service';
import { t } from '../../base/texts/texts';
import { createStepChain } from '../../base/timing/step-chain';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import { guardSettingsPatch, type SettingsReferences } from '../../services/workspaces/references';

export type SettingsUiPartDeps = {
  settings: Pick<SettingsService, 'get' | 'update' | 'onChange'>;
  references: SettingsReferences;
  /** Before all services without a network profile of their own change theirs. */
  mayLeaveDefaultRoute: () => Promise<boolean>;
  /** The settings are the first thing that a new page reads. */
  onPageStarts: () => void;
  lang: () => Lang;
};

export function settingsUiPart({
  settings,
  references,
  mayLeaveDefaultRoute,
  onPageStarts,
  lang,
}: SettingsUiPartDeps): UiPartsOf<'settings'> {
  const routeChanges = createStepChain();
  return {
    settings: {
      requests: {
        'settings:get'() {
          onPageStarts();
          return settings.get();
        },
        'settings:update'(patch) {
          const guarded = guardSettingsPatch(patch, references);
          if (!guarded.ok)
            throw new CoreError('invalid_argument', t(lang(), 'err.settingRef', { field: guarded.field }));
          const { defaultProfileId } = guarded.patch.network ?? {};
          if (defaultProfileId === undefined) return settings.update(guarded.patch);
          // Pages may be asked for a while. What the person wants meanwhile comes after it, so that the last word counts.
          return routeChanges.run(async () => {
            const isWanted =
              defaultProfileId === settings.get().network.defaultProfileId || (await mayLeaveDefaultRoute());
            return isWanted ? settings.update(guarded.patch) : settings.get();
          });
        },
      },
      events: { 'settings:changed': settings.onChange },
    },
  };
}
