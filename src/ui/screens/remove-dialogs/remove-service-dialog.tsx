// Asks before a service is removed together with its sign-in.
import { useEffect } from 'react';
import { ConfirmDialog } from '../../kit/dialogs/confirm-dialog';
import { useLastKnown } from '../../kit/dialogs/use-last-known';
import { removeService } from '../../logic/actions/services';
import {
  closeRemove,
  closeServiceSettings,
  dialogInput,
  openServiceSettings,
  useDialogInput,
} from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { isServiceLocked } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { useRemovalText } from './use-removal-text';

export function RemoveServiceDialog() {
  const { t } = useTranslator();
  const id = useDialogInput('remove')?.id ?? null;
  // Looks at the base list, not the shown one, which loses the service as soon as removal starts.
  // Closing on the shown list would drop the id, and a refusal could not bring the question back.
  const isGone = useAppStore(({ servicesBase }) => id !== null && !servicesBase.some((service) => service.id === id));
  const isLocked = useAppStore((state) => id !== null && isServiceLocked(state, id));
  // While the core removes it, the service is off the shown list and the question with it. A refusal brings both back.
  const service = useAppStore(({ services }) => services.find((known) => known.id === id));
  // Keeps the name in the title while the dialog closes and the service is no longer found.
  const shown = useLastKnown(service);

  useEffect(() => {
    if (isGone) closeRemove();
  }, [isGone]);

  // Its settings ask for the PIN first.
  useEffect(() => {
    // Closing sets the id to null, so the next run of this effect stops here and the settings are
    // opened once.
    if (id === null || !isLocked) return;
    closeRemove();
    openServiceSettings(id, 'danger');
  }, [id, isLocked]);

  async function remove() {
    // Reads the lock from the store at the moment of confirming, as it may have changed since the
    // last render. False tells the dialog that nothing was removed.
    if (!service || isServiceLocked(useAppStore.getState(), service.id)) return false;
    const isRemoved = await removeService(service.id);
    // Only after a success, and only if the open settings belong to this very service.
    if (isRemoved && dialogInput('serviceSettings')?.id === service.id) closeServiceSettings();
    return isRemoved;
  }

  return (
    <ConfirmDialog
      open={service !== undefined && !isLocked}
      onOpenChange={(isOpen) => !isOpen && closeRemove()}
      title={t('serviceSettings.removeTitle', { name: shown?.name })}
      description={useRemovalText()}
      confirmLabel={t('serviceSettings.removeConfirm')}
      onConfirm={remove}
      testId="remove-service"
    />
  );
}
