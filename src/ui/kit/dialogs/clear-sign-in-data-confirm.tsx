// Asks before the sign-in of a service is deleted from this computer.
import type { ServiceInstance } from '../../../shared/services/service';
import { attempt } from '../../logic/actions/attempt';
import { toast } from '../../logic/toasts/toast-queue';
import { getTranslator, useTranslator } from '../../texts/ui-translator';
import { ConfirmDialog } from './confirm-dialog';

export type ClearSignInDataConfirmProps = {
  service: ServiceInstance;
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /**
   * Called only after a success, and before the dialog asks to close.
   */
  onCleared?: () => void;
};

export function ClearSignInDataConfirm({ service: { id, name }, onCleared, ...dialog }: ClearSignInDataConfirmProps) {
  const { t } = useTranslator();

  /** After a failure the question stays, to try again. */
  async function clear() {
    // A falsy result means the data was not deleted. The `false` returned for it is the one answer
    // on which `ConfirmDialog` stays open.
    const isCleared = await attempt('serviceSettings.clearDataFailed', 'services:clearData', id);
    if (!isCleared) return false;
    // `t` belongs to the render in which the button was clicked; the translator is fetched anew
    // here because the request may have taken a while.
    toast.success(getTranslator().t('serviceSettings.clearDataDone', { name }));
    onCleared?.();
    return true;
  }

  // `dialog` carries just `open` and `onOpenChange`, so the owner holds the open state and
  // `ConfirmDialog` closes through it.
  return (
    <ConfirmDialog
      {...dialog}
      title={t('serviceSettings.clearDataTitle', { name })}
      description={t('serviceSettings.clearDataConfirmBody', { name })}
      confirmLabel={t('serviceSettings.clearDataConfirm')}
      onConfirm={clear}
      testId="clear-service-data"
    />
  );
}
