// The page's requests to the lock. None throws: the screen that asked shows the refusal.
import type { LockAttemptResult, LockStatus, LockTarget } from '../../../../shared/privacy/lock-status';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { useAppStore } from '../../../state/store/app-store';
import { setLock } from '../../../state/store/records';
import { getTranslator } from '../../../texts/ui-translator';

/** An event that comes before the answer is newer: it may tell of a lock that the answer does not know. */
async function store(answer: Promise<LockStatus>) {
  const { lock } = useAppStore.getState();
  const status = await answer;
  if (useAppStore.getState().lock === lock) setLock(status);
}

async function ask(request: Promise<LockAttemptResult>, { alwaysRefresh = false } = {}): Promise<LockAttemptResult> {
  try {
    const result = await request;
    if (result.ok || alwaysRefresh) await store(getBridge().invoke('lock:status')).catch(() => {});
    return result;
  } catch {
    return { ok: false, reason: 'error', retryAt: null };
  }
}

/** `alsoService` is opened by the same secret. */
export const unlockApp = (secret: string, { alsoService }: { alsoService?: string | undefined } = {}) =>
  ask(getBridge().invoke('lock:unlock', secret, ...(alsoService ? [{ alsoService }] : [])));

export const unlockService = (id: string, secret: string) => ask(getBridge().invoke('lock:unlockService', id, secret));

export const unlockWithBiometric = (target: LockTarget) =>
  ask(getBridge().invoke('lock:unlockWithBiometric', target), { alwaysRefresh: true });

export const setServiceLocked = (id: string, isProtected: boolean, secret: string | null) =>
  ask(getBridge().invoke('lock:setServiceLocked', id, isProtected, secret));

export const setBiometricUnlock = (isEnabled: boolean, secret: string | null) =>
  ask(getBridge().invoke('lock:setBiometric', isEnabled, secret));

export const lockService = (id: string) =>
  store(getBridge().invoke('lock:lockService', id)).catch(
    (error) => void toast.error(getTranslator().t('lock.service.error'), error),
  );

export const biometricStatus = () =>
  getBridge()
    .invoke('lock:biometricStatus')
    .catch(() => null);
