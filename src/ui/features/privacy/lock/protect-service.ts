// Puts a service behind the lock; that needs no secret, only that there is one.
import { offerLockSetUp } from '../../../logic/actions/lock';
import { toast } from '../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../state/store/app-store';
import { getTranslator } from '../../../texts/ui-translator';
import { setServiceLocked } from './lock-requests';

export async function protectService({ id, name }: { id: string; name: string }) {
  if (!useAppStore.getState().lock.configured) return offerLockSetUp('lock.settings.needsPin');
  const { ok } = await setServiceLocked(id, true, null);
  const { t } = getTranslator();
  if (ok) toast.success(t('lock.settings.added', { name }));
  else toast.error(t('lock.settings.failed'));
}
