// The person who started this server. Their first sign-in needs no browser, and makes their account.
import { userInfo } from 'node:os';
import { createEvent } from '../../shared/base/event';
import type { Frame } from '../frame/frame';
import type { Account, Accounts } from './accounts';
import type { DeviceCodes } from './device-codes';

export type LocalOwnerDeps = {
  accounts: Pick<Accounts, 'get' | 'list' | 'create'>;
  deviceCodes: Pick<DeviceCodes, 'approve'>;
  /** The id of the installation that was started together with the server. */
  ownInstallId: () => string | null;
};
export type LocalOwner = ReturnType<typeof createLocalOwner>;

const OWNER_EMAIL = 'owner@localhost';
type Owner = { accountId: string; hasSignedIn: boolean; userCode: string };

export function createLocalOwner({ database, onError }: Frame, deps: LocalOwnerDeps) {
  const { accounts, deviceCodes, ownInstallId } = deps;
  const arrived = createEvent<Account>(onError);
  const read = () => database.readValue<Owner>('owner');

  return Object.freeze({
    get: () => accounts.get(read()?.accountId ?? ''),
    /** A sign-in has begun. It is approved if it is the very first, and comes from our own installation. */
    consider(userCode: string, installId: string) {
      if (installId !== ownInstallId()) return;
      // A first sign-in that was cancelled has made the account already; the next try is still the first.
      const owner = read();
      const unused = owner && !owner.hasSignedIn ? accounts.get(owner.accountId) : null;
      if (!unused && accounts.list().length > 0) return;
      const account = unused ?? accounts.create({ email: OWNER_EMAIL, name: nameOfUser() });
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
