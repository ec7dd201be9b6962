// Gives the vendor account a place in the application.
import type { AccountService } from '../../online/account/contract';
import { createAccountSubstitute } from '../../online/account/substitute';
import { accountUiPart } from '../../online/account/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireAccount({ core, lang }: FeatureDeps): Feature<AccountService, 'account'> {
  const account = createAccountSubstitute({ lang });
  return { service: account, ui: accountUiPart(account, core.lockedServices) };
}
