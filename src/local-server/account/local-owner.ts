// The person who started this server. Their first sign-in needs no browser, and makes their account.
import { userInfo } from 'node:os';
import { createEvent } from '../../shared/base/event';
import type { Frame } from '../frame/frame';
import type { Account, Accounts } from './accounts';
import type { DeviceCodes } from './device-codes';
import type { Logins } from './logins';

export type LocalOwnerDeps = {
  accounts: Pick<Accounts, 'get' | 'list' | 'findByEmail' | 'create' | 'passwordHashOf'>;
  logins: Pick<Logins, 'list'>;
  deviceCodes: Pick<DeviceCodes, 'approve'>;
  /** The id of the installation that was started together with the server. */
  ownInstallId: () => string | null;
};
export type LocalOwner = ReturnType<typeof createLocalOwner>;

type Owner = { accountId: string; hasSignedIn: boolean; userCode: string };

/** Null until their first sign-in, and once their account is deleted. */
export const findOwner = (database: Frame['database'], accounts: Pick<Accounts, 'get'>) =>
  accounts.get(database.readValue<Owner>('owner')?.accountId ?? '');

export function createLocalOwner({ database, onError }: Frame, deps: LocalOwnerDeps) {
  const { accounts, logins, deviceCodes, ownInstallId } = deps;
  const arrived = createEvent<Account>(onError);
  const read = () => database.readValue<Owner>('owner');

  /** Any user of this computer may have signed up with the usual one. */
  function freeEmail() {
    for (let number = 1; ; number++) {
      const email = `owner${number === 1 ? '' : number}@localhost`;
      if (!accounts.findByEmail(email)) return email;
    }
  }

  /**
   * Without a keyring a desktop forgets its login at each end, though nobody has signed out. Who has no password could
   * not allow a code on the portal.
   */
  const hasLostLogin = (accountId: string, installId: string) =>
    accounts.passwordHashOf(accountId) === null &&
    logins.list(accountId).some((login) => login.installId === installId);

  return Object.freeze({
    get: () => findOwner(database, accounts),
    /** A sign-in has begun. The first one of our own installation is approved, whoever else has an account here. */
    consider(userCode: string, installId: string) {
      if (installId !== ownInstallId()) return;
      const owner = read();
      const known = accounts.get(owner?.accountId ?? '');
      if (owner?.hasSignedIn && accounts.list().length > 0 && !(known && hasLostLogin(known.id, installId))) return;
      // A first sign-in that was cancelled has made the account already; the next try is still the first.
      const account = known ?? accounts.create({ email: freeEmail(), name: nameOfUser() });
      database.writeValue('owner', { accountId: account.id, hasSignedIn: false, userCode } satisfies Owner);
      deviceCodes.approve(userCode, account.id);
    },
    signedIn(account: Account) {
      const owner = read();
      if (owner?.accountId !== account.id || owner.hasSignedIn) return;
      database.writeValue('owner', { ...owner, hasSignedIn: true });
      arrived.emit(account);
    },
    wasApprovedUnasked: (userCode: string) => read()?.userCode === userCode,
    onArrived: arrived.on,
  });
}

function nameOfUser() {
  try {
    return userInfo().username.slice(0, 100) || 'Owner';
  } catch {
    return 'Owner'; // a user without an entry in the system's list
  }
}
