// What the main window's page asks and hears of backup.
import { requestsFrom } from '../../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../../base/ui-parts/ui-parts';
import type { LockedServiceGuard } from '../../../services/registry/locked-service-guard';
import type { BackupService } from './contract';

export const backupUiPart = (
  backup: BackupService,
  lockedServices: Pick<LockedServiceGuard, 'assertNoneLocked'>,
): UiPartsOf<'backup'> => ({
  backup: {
    requests: {
      ...requestsFrom('backup', backup),
      'backup:import'(token, options) {
        // Standing after the spread, this handler takes the place of one with the same name from
        // `requestsFrom`. The check has to come first: when it throws, `backup.import` is not
        // called.
        lockedServices.assertNoneLocked('restore');
        return backup.import(token, options);
      },
    },
  },
});
