// The lock in a service's own settings.
import type { ServiceInstance } from '../../../../../shared/services/service';
import { Button } from '../../../../kit/controls/button';
import { SettingRow } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { useTranslator } from '../../../../texts/ui-translator';
import { useProtection } from './use-protection';

/**
 * Without a configured secret the row stays visible, but its description asks for a PIN and the
 * switch is disabled. The button then leads to the list of all services, where the secret can be
 * set up.
 */
export function ServiceLockPanel({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  // This call has its own busy id and dialog, apart from those of the list, but both read
  // protection from the store.
  const { isConfigured, dialog, badgeOf, switchOf } = useProtection();
  // The row hands out the ids of its label and description, so the switch is named by the visible
  // text and needs no `aria-label`.
  return (
    <SettingsSection>
      <SettingRow
        label={t('lock.settings.servicePanelTitle')}
        description={t(isConfigured ? 'lock.settings.servicePanelBody' : 'lock.settings.needsPin')}
        control={({ labelId, descriptionId }) => (
          <>
            {badgeOf(service.id)}
            <Button variant="ghost" size="xs" onClick={() => openSettingsAt('privacy', 'privacy.serviceLock')}>
              {t('lock.settings.openSettings')}
            </Button>
            {switchOf(service, { 'aria-labelledby': labelId, 'aria-describedby': descriptionId })}
          </>
        )}
      />
      {dialog}
    </SettingsSection>
  );
}
