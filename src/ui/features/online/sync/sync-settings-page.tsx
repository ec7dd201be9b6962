// The page of sync and backup in the settings.
import { SettingsPageHeader } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { BackupSection } from './backup/backup-section';
import { SyncCodeDialog } from './group/sync-code-dialog';
import { SyncSection } from './group/sync-tab';
import { useGroupSetup } from './group/use-group-setup';
import { useSyncAttention } from './sync-status';

export function SyncSettingsPage() {
  // Above the tabs: a new group's code must be shown, whichever tab is open by then.
  const setup = useGroupSetup();
  return (
    <SettingsPageHeader section="sync" description="settings.pages.sync">
      <SettingsSubTabs
        section="sync"
        attention={{ sync: useSyncAttention() }}
        panels={{ sync: <SyncSection setup={setup} />, backup: <BackupSection /> }}
      />
      {setup.code !== null && <SyncCodeDialog key={setup.code} code={setup.code} onDone={setup.dropCode} />}
    </SettingsPageHeader>
  );
}
