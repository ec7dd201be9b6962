// The vendor account, as the account gate and many pages show it.
import { useEffect, useState } from 'react';
import type { AccountState } from '../../../shared/online/account-state';
import { createCoreResource } from './live-resource';

const PENDING_MAX_MS = 2_500;

export const accountStatusResource = createCoreResource('account:status', 'account:changed');

export const setAccountStatus = accountStatusResource.set;
/** It must be signed in, and is not: the sign-in gate covers the window. Undefined while nothing is known of it. */
export const isSignedOut = (account: AccountState | null | undefined) =>
  account ? account.required && account.phase !== 'signed_in' : undefined;
export const useAccountStatus = () => accountStatusResource.use((state) => state.data);
/** The account's data and the hub each may be the first to know. */
export const useIsAccountSuspended = () =>
  accountStatusResource.use(
    ({ data }) => data?.phase === 'signed_in' && (data.account?.status === 'suspended' || data.hubSuspended),
  );
export const signedInAccountId = () => accountStatusResource.get().data?.account?.id ?? '';

/** True while the account is unknown, but only for a moment: a core that does not answer must not hide everything. */
export function useAccountStatusPending(): boolean {
  const isKnown = accountStatusResource.use((state) => state.data !== null || state.status === 'error');
  const [hasWaited, setHasWaited] = useState(false);
  useEffect(() => {
    if (isKnown) return;
    const timer = setTimeout(() => setHasWaited(true), PENDING_MAX_MS);
    return () => clearTimeout(timer);
  }, [isKnown]);
  return !isKnown && !hasWaited;
}
