// Locks the application at the user's wish.
import { useAppStore } from '../../state/store/app-store';
import { getTranslator } from '../../texts/ui-translator';
import { openSettingsAt } from '../settings-focus/settings-focus';
import { toast } from '../toasts/toast-queue';
import { type AppTextKey, attempt } from './attempt';

export function offerLockSetUp(description: AppTextKey) {
  const { t } = getTranslator();
  toast.info(t('lock.notConfigured'), {
    id: 'lock-setup',
    description: t(description),
    action: { label: t('lock.setUp'), onClick: () => openSettingsAt('privacy', 'privacy.lock') },
  });
}

/** Without a secret it leads to where one is set. When the whole application locks, the lock screen is answer enough. */
export async function lockNow() {
  const { lock, settings } = useAppStore.getState();
  if (!lock.configured) return offerLockSetUp('lock.notConfiguredBody');
  const locksOnlyServices = !settings.lock.app && !lock.locked;
  const openCount = (lock.protectedServices ?? []).filter((id) => !lock.lockedServices?.includes(id)).length;
  if (!(await attempt('lock.lockFailed', 'lock:lockNow')) || !locksOnlyServices) return;
  const { t, tp } = getTranslator();
  if (openCount > 0) toast.success(tp('lock.now.servicesLocked', openCount), { id: 'lock-now' });
  else toast.info(t('lock.now.servicesNone'), { id: 'lock-now' });
}
