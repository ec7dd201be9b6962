// The profile of all services that name none themselves.
import { SelectField } from '../../../../kit/controls/select-field';
import { SettingAnchor, SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { updateSettings } from '../../../../logic/actions/settings';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { getTranslator, useTranslator } from '../../../../texts/ui-translator';
import { profileOption } from '../profile-marks';

/**
 * Lets the user pick the default profile and writes it to the settings. The current choice and the
 * list both come from the store. The settings hold null for no profile, which the select shows as
 * `SYSTEM_CHOICE` and turns back into null on a change.
 */
const SYSTEM_CHOICE = '__default__';

/**
 * Also called from the menu of a profile's row. It runs outside of rendering, where hooks are not
 * allowed, hence `getTranslator`.
 */
export async function setDefaultProfile(defaultProfileId: string | null) {
  if (!(await updateSettings({ network: { defaultProfileId } })))
    toast.error(getTranslator().t('network.defaultFailed'));
}

/** A default that is gone keeps its services closed, so it can be cleared also when no profile is left. */
export function DefaultProfileSetting() {
  const { t } = useTranslator();
  const profiles = useAppStore((state) => state.networkProfiles);
  const defaultId = useAppStore(({ settings }) => settings.network.defaultProfileId);
  // With the default `a` and only `b` in the list this is true; a null default is never missing.
  const isMissing = defaultId !== null && !profiles.some(({ id }) => id === defaultId);
  if (profiles.length === 0 && !isMissing) return null;

  // The missing id gets an option of its own, so the select can show the current value. It is
  // disabled: one can move away from it, but not pick it again.
  const options = [
    ...(isMissing ? [{ value: defaultId, label: t('serviceSettings.networkMissingOption'), disabled: true }] : []),
    { value: SYSTEM_CHOICE, label: t('network.system') },
    ...profiles.map(profileOption),
  ];
  return (
    <SettingsSection>
      <SettingAnchor id="network.default">
        <SettingRow
          label={t('network.defaultTitle')}
          description={t('network.defaultBody')}
          control={({ labelId, descriptionId }) => (
            <SelectField
              className="w-56"
              ariaLabelledBy={labelId}
              ariaDescribedBy={descriptionId}
              invalid={isMissing}
              value={defaultId ?? SYSTEM_CHOICE}
              options={options}
              onChange={(id) => void setDefaultProfile(id === SYSTEM_CHOICE ? null : id)}
            />
          )}
        />
      </SettingAnchor>
    </SettingsSection>
  );
}
