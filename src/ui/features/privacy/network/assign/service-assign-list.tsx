// All services, each with a box to tick and the network that it uses now.
import { useId } from 'react';
import { Checkbox } from '../../../../kit/controls/checkbox';
import { ServiceIconTile } from '../../../../kit/icons/service-icon-tile';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';

/**
 * `checked` belongs to the parent, and the list only reports clicks. `profileId` is null while the
 * profile is still being made.
 */
export type ServiceAssignListProps = {
  profileId: string | null;
  checked: ReadonlySet<string>;
  onToggle: (serviceId: string) => void;
};

export function ServiceAssignList({ profileId, checked, onToggle }: ServiceAssignListProps) {
  const { t } = useTranslator();
  // Prefixes the ids of the boxes, so they stay unique on the page even if the list is rendered
  // twice.
  const listId = useId();
  const services = useAppStore((state) => state.services);
  const profiles = useAppStore((state) => state.networkProfiles);
  const defaultId = useAppStore(({ settings }) => settings.network.defaultProfileId);
  // Stands below the hooks, which must run in the same order on every render.
  if (services.length === 0) return <p className="text-body-sm text-muted">{t('network.assign.none')}</p>;

  // A service's own profile wins over the default. With default A, while editing B: a service
  // without its own profile shows A as the default, one with C shows C, and one with B shows
  // nothing, since its tick was just removed.
  function networkNow(own: string | null) {
    const name = profiles.find(({ id }) => id === (own ?? defaultId))?.name ?? t('content.proxy.profileMissing');
    if (own !== null) return own === profileId ? null : t('network.assign.via', { name });
    // Must come before the next comparison: with no default and a profile still being made, both
    // ids are null and would match as "is the default".
    if (defaultId === null) return t('network.assign.direct');
    return defaultId === profileId ? t('network.assign.isDefault') : t('network.assign.viaDefault', { name });
  }

  // The label makes the whole row clickable, while `aria-label` keeps the network text out of the
  // box's name.
  return (
    <ul className="divide-y divide-line rounded-lg border border-line">
      {services.map(({ id, type, name, iconDataUrl, networkProfileId }) => (
        <li key={id}>
          <label htmlFor={listId + id} className="flex items-center gap-3 px-3 py-2 text-body-sm">
            <Checkbox
              id={listId + id}
              aria-label={name}
              checked={checked.has(id)}
              onCheckedChange={() => onToggle(id)}
            />
            <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={24} />
            <span className="min-w-0 flex-1 truncate" title={name}>
              {name}
            </span>
            {!checked.has(id) && (
              <span className="max-w-1/2 truncate text-caption text-muted">{networkNow(networkProfileId)}</span>
            )}
          </label>
        </li>
      ))}
    </ul>
  );
}
