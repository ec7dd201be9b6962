// All services, each with the switch that protects it.
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { useProtection } from './use-protection';

/**
 * Every row takes its badge and switch from the same `useProtection` call, so the rows share one
 * busy id and one dialog: while one service is being protected, all the switches here are
 * disabled.
 */
export function ProtectedServicesList({ onSetUp }: { onSetUp: () => void }) {
  const { t } = useTranslator();
  const services = useAppStore((state) => state.services);
  // `dialog` has to be placed in the output once, as is done below the list. Without it, switching
  // a service off would set a purpose that nobody could confirm.
  const { isConfigured, dialog, badgeOf, switchOf } = useProtection();
  // Shown only while no secret is configured, which is also when the switches are disabled. The
  // click is just passed to the parent, which owns the set-up dialog.
  const setUpButton = (
    <Button variant="primary" size="sm" onClick={onSetUp}>
      {t('privacy.lock.setUp')}
    </Button>
  );
  // With no services, the `ul` has no children and `empty:hidden` takes it away, so only the text
  // for the empty case shows.
  return (
    <SettingAnchor id="privacy.serviceLock">
      <div className="space-y-3 px-4 py-3">
        <p className="text-caption text-muted">{t('lock.settings.servicesBody')}</p>
        {!isConfigured && (
          <Callout tone="neutral" action={setUpButton}>
            {t('lock.settings.needsPin')}
          </Callout>
        )}
        {services.length === 0 && <p className="text-body-sm text-muted">{t('lock.settings.servicesEmpty')}</p>}
        <ul className="space-y-2.5 empty:hidden">
          {services.map((service) => (
            <li key={service.id} className="flex items-center gap-2.5">
              <ServiceIcon type={service.type} name={service.name} icon={service.iconDataUrl} size={24} />
              <span className="min-w-0 flex-1 truncate font-medium text-body-sm">{service.name}</span>
              {badgeOf(service.id)}
              {switchOf(service, { 'aria-label': t('lock.settings.toggleLabel', { name: service.name }) })}
            </li>
          ))}
        </ul>
      </div>
      {dialog}
    </SettingAnchor>
  );
}
