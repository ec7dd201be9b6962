// Ends the sign-in of the service on this computer, or removes the service altogether.
import { Eraser, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { ClearSignInDataConfirm } from '../../kit/dialogs/clear-sign-in-data-confirm';
import { SettingRow } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { openRemove } from '../../logic/dialogs/dialog-store';
import { useTranslator } from '../../texts/ui-translator';
import { useRemovalText } from '../remove-dialogs/use-removal-text';

export function ServiceDangerTab({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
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
          description={useRemovalText()}
          control={() => (
            <Button size="sm" variant="danger-soft" onClick={() => openRemove(service.id)}>
              <Trash2 aria-hidden />
              {t('common.remove')}
            </Button>
          )}
        />
      </SettingsSection>
      <ClearSignInDataConfirm service={service} open={isAsking} onOpenChange={setIsAsking} />
    </div>
  );
}
