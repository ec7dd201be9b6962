// Follows the app lock: what must close when it locks, and which pictures of services must not outlive it.
import type { LockStatus } from '../../shared/privacy/lock-status';
import { closeAllDialogs, closeFind } from '../logic/dialogs/dialog-store';
import { openSettingsAt } from '../logic/settings-focus/settings-focus';
import { toast } from '../logic/toasts/toast-queue';
import { snapshots } from '../logic/view-host/overlay';
import { ASSUMED_LOCKED_STATUS } from '../state/store/app-state';
import { useAppStore } from '../state/store/app-store';
import { setLock } from '../state/store/records';
import { getTranslator } from '../texts/ui-translator';

/** It may name chats and files, and somebody else may be next at the window. */
export function closeWhatIsOpen() {
  closeAllDialogs();
  closeFind();
  toast.dismiss();
}

function replaceLock(lock: LockStatus) {
  const wasLocked = useAppStore.getState().lock.locked;
  setLock(lock);
  document.documentElement.toggleAttribute('data-locked', lock.locked);
  if (lock.locked && !wasLocked) closeWhatIsOpen();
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
    action: { label: t('lock.problemAction'), onClick: () => openSettingsAt('privacy', 'privacy.lock') },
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
