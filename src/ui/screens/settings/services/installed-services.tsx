// All services with their state and what is special about each.
import { Blocks, Plus } from 'lucide-react';
import { autoSleepAfterMs, resolveSleepConfig } from '../../../../shared/services/auto-sleep';
import type { ServiceInstance } from '../../../../shared/services/service';
import { resolveLifecycle, resolveSleepPolicy } from '../../../../shared/services/service-options';
import { isSnoozed } from '../../../../shared/services/snoozed';
import { Button } from '../../../kit/controls/button';
import { StatusBadge } from '../../../kit/icons/status-badge';
import { UnreadBadge } from '../../../kit/icons/unread-badge';
import { WorkspaceAvatar } from '../../../kit/icons/workspace-avatar';
import { EmptyState } from '../../../kit/settings-widgets/empty-state';
import { ConfigureButton, ServiceLine } from '../../../kit/settings-widgets/service-line';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { openAddService } from '../../../logic/dialogs/dialog-store';
import { displayServiceState } from '../../../logic/model/display-service-state';
import { serviceStatusKey, serviceStatusLabel } from '../../../logic/model/service-status';
import { useAppStore } from '../../../state/store/app-store';
import { useNow } from '../../../texts/clocks';
import { useTranslator } from '../../../texts/ui-translator';

export function InstalledServices() {
  const { t } = useTranslator();
  const services = useAppStore((state) => state.services);
  const addButton = (
    <Button variant="primary" size="sm" onClick={() => openAddService()}>
      <Plus aria-hidden />
      {t('settings.services.add')}
    </Button>
  );
  if (services.length === 0) {
    return (
      <SettingsSection>
        <EmptyState
          icon={<Blocks aria-hidden />}
          title={t('settings.services.empty')}
          body={t('settings.services.emptyBody')}
          action={addButton}
        />
      </SettingsSection>
    );
  }
  return (
    <>
      <div className="mb-3 flex items-center gap-4">
        <p className="min-w-0 flex-1 text-body-sm text-muted">{t('settings.services.listBody')}</p>
        {addButton}
      </div>
      <SettingsSection>
        {services.map((service) => (
          <InstalledService key={service.id} service={service} />
        ))}
      </SettingsSection>
    </>
  );
}

function InstalledService({ service }: { service: ServiceInstance }) {
  const translator = useTranslator();
  const state = useAppStore((app) => {
    const runtime = app.states[service.id];
    return runtime && displayServiceState(service, runtime, app);
  });
  return (
    <ServiceLine
      service={service}
      details={
        <>
          <p className="truncate text-caption text-muted">
            {serviceStatusLabel(translator, serviceStatusKey(service, state), state)}
          </p>
          <Marks service={service} />
        </>
      }
    >
      {service.showBadge && <UnreadBadge count={state?.unread ?? 0} isMuted={service.muted} className="outline-none" />}
      <ConfigureButton service={service} />
    </ServiceLine>
  );
}

function Marks({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const now = useNow(60_000);
  const workspace = useAppStore(({ workspaces }) => workspaces.find(({ id }) => id === service.workspaceId));
  const profile = useAppStore(({ networkProfiles }) =>
    networkProfiles.find(({ id }) => id === service.networkProfileId),
  );
  const sleeps = useAppStore(({ settings, catalog }) => {
    const lifecycle = resolveLifecycle(catalog.find(({ id }) => id === service.type));
    const habit = { lifecycle, sleep: resolveSleepPolicy(service) };
    return autoSleepAfterMs(habit, resolveSleepConfig(settings, null)) !== null;
  });
  const marks = [
    workspace && (
      <StatusBadge key="workspace">
        <WorkspaceAvatar workspace={workspace} size={14} className="[&_svg]:size-2!" />
        {workspace.name}
      </StatusBadge>
    ),
    profile && (
      <StatusBadge key="network" tone="info">
        {t('settings.services.chipNetwork', { name: profile.name })}
      </StatusBadge>
    ),
    service.adblock === 'on' && (
      <StatusBadge key="adblock" tone="success">
        {t('settings.services.chipAdblockOn')}
      </StatusBadge>
    ),
    service.adblock === 'off' && <StatusBadge key="adblock">{t('settings.services.chipAdblockOff')}</StatusBadge>,
    isSnoozed(service, now) && !service.muted && (
      <StatusBadge key="snooze" tone="warning">
        {t('settings.services.chipSnoozed')}
      </StatusBadge>
    ),
    sleeps && <StatusBadge key="sleep">{t('settings.services.chipSleeps')}</StatusBadge>,
  ].filter(Boolean);
  return marks.length > 0 && <div className="mt-1 flex flex-wrap gap-1">{marks}</div>;
}
