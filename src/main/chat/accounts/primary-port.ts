// The account that is signed in to the application, as far as a chat needs it.
import { attempt } from '../../../shared/base/attempt';
import type { AccountService } from '../../online/account/contract';
import type { AccountPort } from '../sessions/contract';

export const NO_ACCOUNT = Object.freeze({ signedInId: null, dataVersion: 0 });

export const createPrimaryAccountPort = (
  account: Pick<AccountService, 'signedInAs' | 'onChange' | 'accessToken' | 'readAgain'>,
): AccountPort =>
  Object.freeze({
    state: () =>
      attempt(
        () => ({ ...NO_ACCOUNT, signedInId: account.signedInAs()?.id ?? null }),
        () => NO_ACCOUNT,
      ),
    onChange: (listener: () => void) => account.onChange(() => listener()),
    accessToken: account.accessToken,
    /** A token that the server refuses before its time is found out, and replaced. */
    refresh: account.readAgain,
  });
