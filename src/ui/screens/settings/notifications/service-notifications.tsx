// Which services may notify, one by one.
import type { ServiceInstance } from '../../../../shared/services/service';
import { isSnoozed } from '../../../../shared/services/snoozed';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { Switch } from '../../../kit/controls/switch';
import { StatusBadge } from '../../../kit/icons/status-badge';
import { ConfigureButton, ServiceLine } from '../../../kit/settings-widgets/service-line';
import { SettingAnchor } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { updateService } from '../../../logic/actions/services';
import { updateSettings } from '../../../logic/actions/settings';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { formatTimeOrDate } from '../../../texts/time-format';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Lists every service with a switch for its own notifications. While notifications are off
 * altogether, the switches are disabled but keep showing each service's own choice, and a callout
 * offers to turn notifications on. Without services only the empty text appears, as the callout
 * would have nothing to act on.
 */
export function ServiceNotifications() {
  const { t } = useTranslator();
  const services = useAppStore((state) => state.services);
  // The global switch, not that of a service. The service switches are inverted: they show on when
  // muted is false, so moving one to on stores muted as false. A snooze does not move them; it
  // shows only as a badge.
  const isOn = useAppStore((state) => state.settings.notifications.enabled);
  return (
    <SettingAnchor id="notifications.perService">
      <p className="mb-3 text-body-sm text-muted">{t('settings.notifications.perServiceBody')}</p>
      <SettingsSection>
        {!isOn && services.length > 0 && (
          <div className="p-3">
            <Callout
              tone="neutral"
              action={
                <Button size="sm" onClick={() => void updateSettings({ notifications: { enabled: true } })}>
                  {t('settings.notifications.perServiceTurnOn')}
                </Button>
              }
            >
              {t('settings.notifications.perServiceOff')}
            </Callout>
          </div>
        )}
        {services.length === 0 && (
          <p className="px-4 py-4 text-body-sm text-muted">{t('settings.notifications.perServiceEmpty')}</p>
        )}
        {services.map((service) => (
          <ServiceLine key={service.id} service={service} details={<Silence service={service} />}>
            <ConfigureButton service={service} tab="notifications" />
            <Switch
              aria-label={t('settings.notifications.serviceToggle', { name: service.name })}
              checked={!service.muted}
              disabled={!isOn}
              onCheckedChange={(isLoud) => void updateService(service.id, { muted: !isLoud })}
            />
          </ServiceLine>
        ))}
      </SettingsSection>
    </SettingAnchor>
  );
}

/** Why the service is silent; the first reason is enough. */
function Silence({ service }: { service: ServiceInstance }) {
  const { t, lang } = useTranslator();
  // The same moment serves the snooze check and the formatting of its end, so the two cannot
  // disagree.
  const now = useNow(60_000);
  // Undefined when no workspace has this id, which the optional access further down treats as not
  // muted.
  const workspace = useAppStore(({ workspaces }) => workspaces.find(({ id }) => id === service.workspaceId));
  // The order is the priority: the service's own mute, then a snooze, then the workspace's mute. A
  // service that is muted and also snoozed shows just the muted badge.
  if (service.muted) return <StatusBadge>{t('settings.notifications.serviceMuted')}</StatusBadge>;
  if (isSnoozed(service, now)) {
    // The end of the snooze is read only after isSnoozed has confirmed that one is running.
    const time = formatTimeOrDate(service.snoozeUntil, now, lang);
    return <StatusBadge tone="warning">{t('settings.notifications.serviceSnoozed', { time })}</StatusBadge>;
  }
  // Reached only if the service is neither muted nor snoozed itself; without a muted workspace
  // there is no reason to show, so no badge.
  if (!workspace?.muted) return null;
  return <StatusBadge>{t('settings.notifications.serviceWorkspaceMuted', { name: workspace.name })}</StatusBadge>;
}
