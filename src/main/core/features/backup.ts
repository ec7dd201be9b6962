// Gives backup a place in the application.
import type { BackupService } from '../../online/sync/backup/contract';
import { createBackupSubstitute } from '../../online/sync/backup/substitute';
import { backupUiPart } from '../../online/sync/backup/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireBackup({ core, lang }: FeatureDeps): Feature<BackupService, 'backup'> {
  const backup = createBackupSubstitute({ lang });
  return { service: backup, ui: backupUiPart(backup, core.lockedServices) };
}
