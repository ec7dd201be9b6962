// Further accounts in the chat of one desktop. They come under its own login, and each has a login for the chat alone.
import type { AccountService } from '../account/account-service';
import type { Login } from '../account/logins';
import { accountSuspended, Refusal } from '../frame/refusal';
import type { Beta } from './beta';

export type DesktopAccountsDeps = Pick<AccountService, 'accounts' | 'logins' | 'configuration'> & {
  beta: Pick<Beta, 'check' | 'read' | 'join'>;
};
export type DesktopAccounts = ReturnType<typeof createDesktopAccounts>;

export function createDesktopAccounts({ accounts, logins, configuration, beta }: DesktopAccountsDeps) {
  const alreadyThere = (reason: 'primary' | 'other_login') =>
    new Refusal(409, 'account_already_on_device', 'This account is signed in there already.', { details: { reason } });

  function checkRoom(others: readonly Login[]) {
    if (1 + others.length >= configuration.read().chat_beta.accounts_max) {
      throw new Refusal(409, 'chat_accounts_limit', 'This computer has no room for another chat account.');
    }
  }
  function checkMember(accountId: string) {
    if (accounts.get(accountId)?.status !== 'active') throw accountSuspended();
    beta.check(accountId);
  }

  // An account that is ended on the web should read so on its desktop at once.
  logins.onEnded(({ login, reason }) => {
    if (login.parentId !== null && reason !== 'logout') configuration.noteChatLoginsChanged(login.installId);
  });

  return Object.freeze({
    /** Before a code is given out. */
    checkStart({ id, accountId }: Login) {
      checkMember(accountId);
      checkRoom(logins.listUnder(id));
    },
    /** Once somebody has allowed the code. */
    checkJoining(accountId: string, parentId: string) {
      const parent = logins.get(parentId);
      if (!parent) throw new Refusal(409, 'no_primary_on_device', 'Nobody is signed in there any more.');
      if (parent.accountId === accountId) throw alreadyThere('primary');
      const here = logins.listAll(accountId).filter(({ installId }) => installId === parent.installId);
      if (here.some((login) => login.parentId !== parentId)) throw alreadyThere('other_login');
      // Whoever allows the code wants to chat. There is no other place where such an account could ask for it.
      if (!beta.read(accountId).revoked) beta.join(accountId);
      checkMember(accountId);
      checkRoom(logins.listUnder(parentId).filter((login) => login.accountId !== accountId));
    },
    /** A further account may chat only as long as the desktop's own one may. */
    checkParent({ parentId }: Login) {
      if (parentId === null) return;
      const parent = logins.get(parentId);
      if (parent && beta.read(parent.accountId).access) return;
      const details = { reason: 'primary' };
      throw new Refusal(403, 'chat_beta_required', 'The chat is for members of the beta.', { details });
    },
  });
}
