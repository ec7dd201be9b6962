// Gives backup a place in the application.
import { createBackupService } from '../../online/sync/backup/backup-service';
import type { BackupService } from '../../online/sync/backup/contract';
import { backupUiPart } from '../../online/sync/backup/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireBackup(deps: FeatureDeps): Feature<BackupService, 'backup'> {
  const { host, core, features, mainWindow, finishFirst, lang, now, log } = deps;
  const { settings, registry, workspaces } = core;
  // `features.network` and `features.sync` are read right here, so both are made before the
  // backup, although sync stands later in the list. Neither may read `features.backup` while it is
  // being made, or the feature set throws.
  const backup = createBackupService({
    owners: { settings, registry, workspaces, network: features.network },
    sync: features.sync,
    dialogs: core.dialogs,
    finishFirst,
    documentsFolder: () => host.app.folder('documents'),
    // Asked anew for each dialog; undefined as long as there is no main window.
    parentWindow: () => mainWindow()?.window() ?? undefined,
    appVersion: host.app.version,
    lang,
    now,
    log: log.child('backup'),
  });
  return { service: backup, ui: backupUiPart(backup, core.lockedServices) };
}
