// What the main window's page asks and hears of the vendor account.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { LockedServiceGuard } from '../../services/registry/locked-service-guard';
import type { AccountService } from './contract';

export const accountUiPart = (
  account: AccountService,
  lockedServices: Pick<LockedServiceGuard, 'assertNoneLocked'>,
): UiPartsOf<'account'> => ({
  account: {
    requests: {
      ...requestsFrom('account', account),
      'account:logout'(options) {
        if (options.clearLocalData) lockedServices.assertNoneLocked('clearLocal');
        return account.logout(options);
      },
    },
    events: { 'account:changed': account.onChange },
  },
});
