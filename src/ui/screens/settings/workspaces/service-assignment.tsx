// Which workspace each service belongs to.

import { SelectField } from '../../../kit/controls/select-field';
import { WorkspaceAvatar } from '../../../kit/icons/workspace-avatar';
import { ServiceLine } from '../../../kit/settings-widgets/service-line';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateService } from '../../../logic/actions/services';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Lists the services, each with a select box for its workspace. The choices are built once per
 * render from the workspaces in the store and shared by all lines. A choice is sent through
 * updateService, with the text key for a failure. NO_WORKSPACE exists only inside the select box:
 * it is turned into null before it is saved.
 */
const NO_WORKSPACE = '';

export function ServiceAssignment() {
  const { t } = useTranslator();
  const services = useAppStore((state) => state.services);
  const workspaces = useAppStore((state) => state.workspaces);
  // The choice for no workspace forms a group of its own, so it is offered even when there are no
  // workspaces.
  const groups = [
    { options: [{ value: NO_WORKSPACE, label: t('workspaces.moveToNone') }] },
    {
      options: workspaces.map((workspace) => ({
        value: workspace.id,
        label: workspace.name,
        icon: <WorkspaceAvatar workspace={workspace} size={18} className="[&_svg]:size-[10px]!" />,
      })),
    },
  ];
  // A service whose workspace id matches none of the existing workspaces is shown as having none.
  // The stored id stays as it is until the person picks something.
  return (
    <SettingsSection title={t('settings.workspaces.assignTitle')} description={t('settings.workspaces.assignBody')}>
      {services.map((service) => (
        <ServiceLine key={service.id} service={service}>
          <SelectField
            size="sm"
            className="w-44 max-sm:w-36"
            ariaLabel={t('settings.workspaces.assignLabel', { name: service.name })}
            value={workspaces.some(({ id }) => id === service.workspaceId) ? service.workspaceId : NO_WORKSPACE}
            groups={groups}
            onChange={(id) =>
              void updateService(
                service.id,
                { workspaceId: id === NO_WORKSPACE ? null : id },
                'settings.workspaces.assignFailed',
              )
            }
          />
        </ServiceLine>
      ))}
    </SettingsSection>
  );
}
