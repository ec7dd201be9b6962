// What the user asks of the vendor account. None of it throws: each reports its own failure, or answers it.
import type { CallArguments } from '../../../../shared/bridge/message-types';
import { attempt, reportFailure } from '../../../logic/actions/attempt';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { cleanErrorText } from '../../../state/bridge/error-text';
import { setAccountStatus } from '../../../state/live-resources/account-status';
import { getTranslator } from '../../../texts/ui-translator';

/** For a screen that shows the failure itself. */
export type Outcome = { ok: true } | { ok: false; detail: string };
export const outcomeOf = (request: Promise<unknown>): Promise<Outcome> =>
  request.then(
    () => ({ ok: true }),
    (error: unknown) => ({ ok: false, detail: cleanErrorText(error) }),
  );

/** Why it failed comes with the account's state. */
export const startAccountLogin = () =>
  getBridge()
    .invoke('account:loginStart')
    .catch(() => null);

export const cancelAccountLogin = () =>
  getBridge()
    .invoke('account:loginCancel')
    .catch(() => {});

export async function refreshAccount() {
  try {
    setAccountStatus(await getBridge().invoke('account:refresh'));
  } catch (error) {
    reportFailure('account.gate.errors.unknown.title', error);
  }
}

export const openAccountPortal = (page: CallArguments<'account:openPortal'>[0]) =>
  attempt('account.portalFailed', 'account:openPortal', page);

/** Null, too, when the core cannot say. */
export const readMissingPassword = () =>
  getBridge()
    .invoke('account:missingPassword')
    .catch(() => null);

export async function signOut(clearLocalData: boolean): Promise<boolean> {
  const isDone = await attempt('account.gate.errors.unknown.title', 'account:logout', { clearLocalData });
  if (isDone) toast.success(getTranslator().t('account.settings.signedOutToast'));
  return isDone;
}

export async function signOutAndClearLocalData(): Promise<Outcome> {
  const outcome = await outcomeOf(getBridge().invoke('account:logout', { clearLocalData: true }));
  if (outcome.ok) toast.success(getTranslator().t('account.gate.clearLocal.done'));
  return outcome;
}

export const setWebControl = (isOn: boolean) =>
  attempt('account.webControl.needsAccount', 'account:setWebControl', isOn);
