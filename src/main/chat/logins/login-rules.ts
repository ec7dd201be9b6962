// Which of the further chat accounts are shown, which of them may be used, and whether there is room for one more.
import { HVCHAT_ACCOUNTS_LIMITS } from '../../../shared/chat/account-limits';
import type { AccountState } from '../../../shared/online/account-state';
import { ownerDigest } from '../../online/owner/owner-file';
import type { ExtraEntry, LoginIndex } from './login-records';

export type LoginState = 'active' | 'paused' | 'ended';
/** One sign-in of one account; the same account has another one after it signed out and in again. */
export type PrimaryIdentity = { accountId: string; digest: string; clientId: string };

const { hardMax, fallbackMax } = HVCHAT_ACCOUNTS_LIMITS;

export function identityOf({ phase, account, desktopClientId }: AccountState): PrimaryIdentity | null {
  if (phase !== 'signed_in' || !account || !desktopClientId) return null;
  return { accountId: account.id, digest: ownerDigest(account.id), clientId: desktopClientId };
}

export const isSameIdentity = (a: PrimaryIdentity | null, b: PrimaryIdentity | null) =>
  a !== null && b !== null && a.accountId === b.accountId && a.clientId === b.clientId;

export const isBoundTo = ({ parent, account }: ExtraEntry, primary: PrimaryIdentity) =>
  parent.digest === primary.digest && parent.clientId === primary.clientId && account.id !== primary.accountId;

/** In the order in which they were added. None while some are being signed out. */
export function visibleExtras({ slots, cascade }: LoginIndex, primary: PrimaryIdentity | null): ExtraEntry[] {
  if (cascade || !primary) return [];
  return slots
    .filter((entry) => entry.role === 'extra')
    .filter((entry) => isBoundTo(entry, primary))
    .sort((a, b) => a.addedAt - b.addedAt || (a.slot < b.slot ? -1 : 1));
}

export type PrimaryBeta = { access: boolean; max: number; maxSeen: number | null };
export function betaOf({ primaryBeta }: LoginIndex, primary: PrimaryIdentity | null): PrimaryBeta | null {
  if (!primary || primaryBeta?.digest !== primary.digest) return null;
  const { access, maxSeen } = primaryBeta;
  return { access, maxSeen, max: Math.min(maxSeen ?? fallbackMax, hardMax) };
}
export const maxAccountsOf = (beta: PrimaryBeta | null) => beta?.max ?? fallbackMax;

/** The oldest keep going when there is not room for all. */
export function loginStates(extras: readonly ExtraEntry[], beta: PrimaryBeta | null): LoginState[] {
  let live = 1; // the primary one
  return extras.map(({ ended }) => {
    if (ended) return 'ended';
    live++;
    return beta?.access && live <= beta.max ? 'active' : 'paused';
  });
}

export const hasRoomFor = (extras: readonly ExtraEntry[], max: number) =>
  1 + extras.filter(({ ended }) => !ended).length < max && 1 + extras.length < hardMax;
