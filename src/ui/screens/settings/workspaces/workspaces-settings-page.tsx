/*
 * Draws the settings page on which workspaces are listed, added and given their services. It reads
 * workspaces and services from the app store, so a change made elsewhere shows up here as a
 * redraw. The list hands each workspace and its position to a line component, and the editor opens
 * as a nested dialog over the settings. Whether the list is empty decides most of the layout.
 */
import { Layers, Plus } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { EmptyState } from '../../../kit/settings-widgets/empty-state';
import { SettingAnchor } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection, SettingsSubsectionHead } from '../../../kit/settings-widgets/settings-section';
import { openWorkspaceEditor } from '../../../logic/dialogs/dialog-store';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { ServiceAssignment } from './service-assignment';
import { WorkspaceLine } from './workspace-line';

export function WorkspacesSettingsPage() {
  const { t } = useTranslator();
  const workspaces = useAppStore((state) => state.workspaces);
  // Only whether a service exists matters here, so the selector gives a boolean and not the list.
  const hasServices = useAppStore((state) => state.services.length > 0);
  // One element serves two places that exclude each other: the page header when there are
  // workspaces, the empty state when there are none. It is therefore on the page once in either
  // case.
  const addButton = (
    <Button variant="primary" size="sm" onClick={() => openWorkspaceEditor(null, null, { nested: true })}>
      <Plus aria-hidden />
      {t('workspaces.add')}
    </Button>
  );
  // With no workspaces the list description and the assignment block go as well, even if services
  // exist, because there is nothing to assign them to.
  const isEmpty = workspaces.length === 0;
  return (
    <SettingsPageHeader section="workspaces" description="settings.pages.workspaces" action={!isEmpty && addButton}>
      <SettingsStack>
        <SettingAnchor id="workspaces.list">
          <SettingsSubsectionHead
            title={t('settings.workspaces.listTitle')}
            description={!isEmpty && t('settings.workspaces.listBody')}
            info={t('settings.workspaces.listInfo')}
          />
          <SettingsSection>
            {isEmpty && (
              <EmptyState
                icon={<Layers aria-hidden />}
                title={t('settings.workspaces.empty')}
                body={t('settings.workspaces.emptyBody')}
                action={addButton}
              />
            )}
            {workspaces.map((workspace, place) => (
              <WorkspaceLine key={workspace.id} workspace={workspace} place={place} />
            ))}
          </SettingsSection>
          {workspaces.some(({ muted }) => muted) && (
            <p className="mt-2 text-caption text-muted">{t('settings.workspaces.mutedHint')}</p>
          )}
        </SettingAnchor>
        {!isEmpty && hasServices && (
          <SettingAnchor id="workspaces.assign">
            <ServiceAssignment />
          </SettingAnchor>
        )}
      </SettingsStack>
    </SettingsPageHeader>
  );
}
