// All services, each with a check mark when it is in the workspace.
import { useId } from 'react';
import { Checkbox } from '../../kit/controls/checkbox';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { isMember, type MemberChoices } from './workspace-rules';

/**
 * `editedId` is undefined while a new workspace is being made. `choices` maps a service id to
 * whether it is ticked.
 */
export type MemberListProps = {
  editedId: string | undefined;
  choices: MemberChoices;
  onChange: (choices: MemberChoices) => void;
};

/**
 * Keeps no ticks itself. Each click hands onChange a copy of the Map with one entry set, because
 * changing the old Map in place would give React the same object and no reason to render.
 * Comparing with true turns the checkbox's third value, 'indeterminate', into false.
 */
export function MemberList({ editedId, choices, onChange }: MemberListProps) {
  const { t } = useTranslator();
  const services = useAppStore((state) => state.services);
  const workspaces = useAppStore((state) => state.workspaces);
  const labelId = useId();
  // Without services the whole section goes, heading included. The return must come after the
  // hooks above.
  if (services.length === 0) return null;
  return (
    <section>
      <h3 id={labelId} className="font-medium text-body-sm">
        {t('workspaces.editor.services')}
      </h3>
      <p className="mb-2 text-caption text-muted">{t('workspaces.editor.servicesHint')}</p>
      <ul aria-labelledby={labelId} className="-mx-2 grid sm:grid-cols-2">
        {services.map((service) => {
          const isChecked = isMember(service, choices, editedId);
          // The workspace that the service belongs to now, unless it is the edited one. Its name
          // shows only while the box is unticked: a service of workspace B, seen from the editor
          // of A, names B until it is ticked. It is undefined for a service in no known workspace.
          const other = workspaces.find(({ id }) => id === service.workspaceId && id !== editedId);
          return (
            <li key={service.id} className="min-w-0">
              <label
                htmlFor={`${labelId}-${service.id}`}
                className="flex h-row items-center gap-2.5 rounded-md px-2 hover:bg-hover"
              >
                <Checkbox
                  id={`${labelId}-${service.id}`}
                  aria-label={service.name}
                  checked={isChecked}
                  onCheckedChange={(next) => onChange(new Map(choices).set(service.id, next === true))}
                />
                <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={24} />
                <span className="min-w-0 flex-1">
                  <span className="block truncate text-body-sm" title={service.name}>
                    {service.name}
                  </span>
                  {!isChecked && other && (
                    <span className="block truncate text-micro text-subtle">
                      {t('workspaces.editor.inOther', { name: other.name })}
                    </span>
                  )}
                </span>
              </label>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
