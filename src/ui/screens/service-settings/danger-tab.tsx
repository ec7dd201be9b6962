// Ends the sign-in of the service on this computer, or removes the service altogether.
import { Eraser, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { ConfirmDialog } from '../../kit/dialogs/confirm-dialog';
import { SettingRow } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { attempt } from '../../logic/actions/attempt';
import { openRemove } from '../../logic/dialogs/dialog-store';
import { toast } from '../../logic/toasts/toast-queue';
import { getTranslator, useTranslator } from '../../texts/ui-translator';

/**
 * The two actions take different ways. Clearing the data is confirmed in a dialog that belongs to
 * this tab, while removal only passes the service id to openRemove and leaves the rest to the
 * dialog store.
 */
export function DangerTab({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  // Kept here because the button opens the dialog and the dialog itself asks to be closed through
  // onOpenChange.
  const [isAsking, setIsAsking] = useState(false);
  return (
    <div className="flex flex-col gap-7">
      <SettingsSection title={t('serviceSettings.signOut')}>
        <SettingRow
          variant="stacked"
          label={t('serviceSettings.clearData')}
          description={t('serviceSettings.clearDataBody')}
          control={() => (
            <Button size="sm" onClick={() => setIsAsking(true)}>
              <Eraser aria-hidden />
              {t('serviceSettings.clearDataAction')}
            </Button>
          )}
        />
      </SettingsSection>
      <SettingsSection title={t('serviceSettings.removeSection')}>
        <SettingRow
          variant="stacked"
          label={t('serviceSettings.remove', { name: service.name })}
          description={t('serviceSettings.removeBody')}
          control={() => (
            <Button size="sm" variant="danger-soft" onClick={() => openRemove(service.id)}>
              <Trash2 aria-hidden />
              {t('common.remove')}
            </Button>
          )}
        />
      </SettingsSection>
      <ClearDataDialog service={service} open={isAsking} onOpenChange={setIsAsking} />
    </div>
  );
}

export type ClearDataDialogProps = {
  service: ServiceInstance;
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
};

/**
 * Takes the id and name out of the service and passes open and onOpenChange on untouched, so the
 * tab alone decides whether the question is shown.
 */
function ClearDataDialog({ service: { id, name }, ...dialog }: ClearDataDialogProps) {
  const { t } = useTranslator();

  /** After a failure the question stays, to try again. */
  async function clear() {
    // The first argument is the key of the message for a failure, the second names the request,
    // and the id limits it to this service. A falsy answer means that it failed, and no success is
    // reported.
    const isCleared = await attempt('serviceSettings.clearDataFailed', 'services:clearData', id);
    // The translator is fetched after the wait, because the t of the render belongs to the
    // language that was set when the dialog was drawn.
    if (isCleared) toast.success(getTranslator().t('serviceSettings.clearDataDone', { name }));
    // The dialog needs this answer to know whether it may close, so a new way out of this function
    // has to return one too.
    return isCleared;
  }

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
