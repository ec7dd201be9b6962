// Which way a new service takes to the network, from its first page on.
import { Plus, TriangleAlert } from 'lucide-react';
import { lazy, Suspense, useId, useState } from 'react';
import { cn } from '../../kit/controls/class-names';
import { SelectField } from '../../kit/controls/select-field';
import { ProfileTypeIcon } from '../../kit/icons/profile-type-icon';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';

/**
 * Lets the user pick a network profile for a new service, follow the default from the settings, or
 * create a profile on the spot. The parent owns the choice; the store supplies the profiles and
 * the default, from which the label and help text are worked out. The editor is loaded when first
 * asked for, and a profile saved there becomes the choice at once. Its module has a named export,
 * while lazy expects a default one, hence the wrapping.
 */
const ProfileEditor = lazy(async () => ({
  default: (await import('../../features/privacy/network/editor/profile-editor')).ProfileEditor,
}));

/** The id of a profile, or null for whatever the settings say. */
export type NetworkChoiceProps = { value: string | null; onChange: (profileId: string | null) => void };

/**
 * Stands for null inside the select, whose values are strings. It is turned back into null before
 * onChange, and must not equal a profile id.
 */
const FOLLOW_DEFAULT = '__default__';
/**
 * An action, not a choice: picking it opens the editor and leaves the value alone, so closing the
 * editor without saving keeps the earlier selection.
 */
const NEW_PROFILE = '__new__';

/** Nothing without network profiles. */
export function NetworkChoice({ value, onChange }: NetworkChoiceProps) {
  const { t } = useTranslator();
  const labelId = useId();
  const helpId = useId();
  const profiles = useAppStore((state) => state.networkProfiles);
  const defaultId = useAppStore(({ settings }) => settings.network.defaultProfileId);
  // Undefined until it is first needed: the editor is code of its own.
  const [request, setRequest] = useState<{ profile: null } | null>();
  // Has to stay below the hooks, since their number may not change between renders when the first
  // profile is added.
  if (profiles.length === 0) return null;

  // Undefined for null as well as for an id whose profile is gone, so callers have to tell these
  // two apart themselves.
  const nameOf = (id: string | null) => profiles.find((profile) => profile.id === id)?.name;
  // Three outcomes: the text for a direct connection, the profile's name, or undefined when the
  // default points to a missing profile.
  const defaultName = defaultId === null ? t('addService.network.direct') : nameOf(defaultId);
  const defaultType = profiles.find(({ id }) => id === defaultId)?.type;
  // What would apply right now: the explicit choice, or else the default, which may itself be null
  // for direct.
  const chosenId = value ?? defaultId;
  const chosenName = nameOf(chosenId);
  // Null is tested first, because a direct connection has no name either. With no choice made and
  // a default of 'p1' that no longer exists, chosenId is 'p1' and chosenName undefined, which
  // gives the text for a missing default.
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
        onChange={(next) =>
          next === NEW_PROFILE ? setRequest({ profile: null }) : onChange(next === FOLLOW_DEFAULT ? null : next)
        }
        groups={[
          {
            options: [
              {
                value: FOLLOW_DEFAULT,
                icon: defaultType && <ProfileTypeIcon type={defaultType} />,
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
              icon: <ProfileTypeIcon type={type} />,
            })),
          },
          { options: [{ value: NEW_PROFILE, label: t('addService.network.new'), icon: <Plus aria-hidden /> }] },
        ]}
      />
      <p
        id={helpId}
        className={cn('mt-1.5 flex gap-1.5 text-caption', chosenName === undefined ? 'text-warning' : 'text-muted')}
      >
        {chosenName === undefined && <TriangleAlert aria-hidden className="mt-0.5 size-3.5 shrink-0" />}
        {help}
      </p>
      {request !== undefined && (
        <Suspense>
          <ProfileEditor request={request} onClose={() => setRequest(null)} onSaved={({ id }) => onChange(id)} />
        </Suspense>
      )}
    </div>
  );
}
