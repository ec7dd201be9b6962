// Which way a new service takes to the network, from its first page on.
import { useId } from 'react';
import { SelectField } from '../../kit/controls/select-field';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';

/** The id of a profile, or null for whatever the settings say. */
export type NetworkChoiceProps = { value: string | null; onChange: (profileId: string | null) => void };

const FOLLOW_DEFAULT = '';

/** Nothing without network profiles. */
export function NetworkChoice({ value, onChange }: NetworkChoiceProps) {
  const { t } = useTranslator();
  const labelId = useId();
  const helpId = useId();
  const profiles = useAppStore((state) => state.networkProfiles);
  const defaultId = useAppStore(({ settings }) => settings.network.defaultProfileId);
  if (profiles.length === 0) return null;

  const nameOf = (id: string | null) => profiles.find((profile) => profile.id === id)?.name;
  const defaultName = defaultId === null ? t('addService.network.direct') : nameOf(defaultId);
  const chosenId = value ?? defaultId;
  const chosenName = nameOf(chosenId);
  const help =
    chosenId === null
      ? t('addService.network.directHelp')
      : chosenName === undefined
        ? t('addService.network.defaultMissingHelp')
        : t('addService.network.profileHelp', { name: chosenName });
  return (
    <div>
      <p id={labelId} className="mb-1.5 font-medium text-body-sm">
        {t('addService.network.label')}
      </p>
      <SelectField
        ariaLabelledBy={labelId}
        ariaDescribedBy={helpId}
        value={value ?? FOLLOW_DEFAULT}
        onChange={(next) => onChange(next === FOLLOW_DEFAULT ? null : next)}
        groups={[
          {
            options: [
              {
                value: FOLLOW_DEFAULT,
                label: t('addService.network.followDefault', {
                  name: defaultName ?? t('addService.network.defaultMissing'),
                }),
              },
            ],
          },
          {
            options: profiles.map(({ id, name, type }) => ({
              value: id,
              label: name,
              hint: t(`content.proxy.types.${type}`),
            })),
          },
        ]}
      />
      <p
        id={helpId}
        className={
          chosenId !== null && chosenName === undefined
            ? 'mt-1.5 text-caption text-warning'
            : 'mt-1.5 text-caption text-muted'
        }
      >
        {help}
      </p>
    </div>
  );
}
