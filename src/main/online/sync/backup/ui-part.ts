// What the main window's page asks and hears of backup.
import { requestsFrom } from '../../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../../base/ui-parts/ui-parts';
import type { LockedServiceGuard } from '../../../services/registry/locked-service-guard';
import type { BackupService } from './contract';

export const backupUiPart = (
  backup: BackupService,
  lockedServices: Pick<LockedServiceGuard, 'needAllUnlocked'>,
): UiPartsOf<'backup'> => ({
  backup: {
    requests: {
      ...requestsFrom('backup', backup),
      'backup:import'(token, options) {
        lockedServices.needAllUnlocked('restore');
        return backup.import(token, options);
      },
    },
  },
});
