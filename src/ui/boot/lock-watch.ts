// Follows the app lock: what must close when it locks, and which pictures of services must not outlive it.
import type { LockStatus } from '../../shared/ui-records/lock-status';
import { hasDialog } from '../dialogs/dialog-loaders';
import { closeAllDialogs, closeFind } from '../dialogs/dialog-store';
import { openSettingsAt } from '../settings-focus/settings-focus';
import { ASSUMED_LOCKED_STATUS } from '../store/app-state';
import { useAppStore } from '../store/app-store';
import { setLock } from '../store/records';
import { getTranslator } from '../texts/ui-translator';
import { toast } from '../toasts/toast-queue';
import { snapshots } from '../view-host/overlay';

function replaceLock(lock: LockStatus) {
  const wasLocked = useAppStore.getState().lock.locked;
  setLock(lock);
  document.documentElement.toggleAttribute('data-locked', lock.locked);
  if (!lock.locked || wasLocked) return;
  closeAllDialogs();
  closeFind();
  toast.dismiss();
}

/** An unreadable lock must never leave the application open. */
export function assumeLocked() {
  replaceLock(ASSUMED_LOCKED_STATUS);
  snapshots.forget();
}

let shownProblem: LockStatus['problem'];

function showProblem(problem: LockStatus['problem']) {
  const isNews = problem !== undefined && problem !== shownProblem;
  shownProblem = problem;
  if (!isNews) return;
  const { t } = getTranslator();
  toast.error(t('lock.problemToast'), undefined, {
    id: 'lock-problem',
    duration: 15_000,
    ...(hasDialog('settings', 'privacy.lock') && {
      action: { label: t('lock.problemAction'), onClick: () => openSettingsAt('privacy', 'privacy.lock') },
    }),
  });
}

export function applyLockStatus(lock: LockStatus) {
  const lockedBefore = useAppStore.getState().lock.lockedServices ?? [];
  replaceLock(lock);
  showProblem(lock.problem);
  const lockedNow = lock.lockedServices ?? [];
  if (lock.locked) snapshots.forget();
  else if (lockedNow.some((id) => !lockedBefore.includes(id))) snapshots.forget(lockedNow);
}
