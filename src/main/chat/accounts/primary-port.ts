// The account that is signed in to the application, as far as a chat needs it.
import { attempt } from '../../../shared/base/attempt';
import type { AccountService } from '../../online/account/contract';
import type { AccountPort } from '../sessions/contract';

export const NO_ACCOUNT = Object.freeze({ signedInId: null, dataVersion: 0 });

export const createPrimaryAccountPort = (
  account: Pick<AccountService, 'signedInAs' | 'desktopMe' | 'onChange' | 'accessToken' | 'readAgain'>,
): AccountPort =>
  Object.freeze({
    state: () =>
      attempt(
        () => ({
          signedInId: account.signedInAs()?.id ?? null,
          dataVersion: Date.parse(account.desktopMe()?.fetchedAt ?? '') || 0,
        }),
        () => NO_ACCOUNT,
      ),
    onChange: (listener: () => void) => account.onChange(() => listener()),
    accessToken: account.accessToken,
    /** A token that the server refuses before its time is found out, and replaced. */
    refresh: account.readAgain,
  });
