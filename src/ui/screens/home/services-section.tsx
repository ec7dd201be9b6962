// A card for each service of the active workspace, or for all.
import { useShallow } from 'zustand/react/shallow';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Workspace } from '../../../shared/services/workspace';
import { Button } from '../../kit/controls/button';
import { cn } from '../../kit/controls/class-names';
import { CountPill } from '../../kit/icons/count-pill';
import { PrivacyMarker } from '../../kit/icons/privacy-marker';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { useServicePrivacy } from '../../kit/icons/service-privacy';
import { StatusBadge } from '../../kit/icons/status-badge';
import { activateService } from '../../logic/actions/services';
import { displayServiceState } from '../../logic/model/display-service-state';
import { isHubPaired } from '../../logic/model/hub-pairing';
import { useServiceColor } from '../../logic/model/service-color';
import { serviceStatusKey, serviceStatusLabel } from '../../logic/model/service-status';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../state/store/app-store';
import { selectWorkspaceServices } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { CardButton } from './card-button';
import { CARD_GRID_CLASS, HomeSection } from './home-blocks';

/**
 * Lays out one clickable card for each service that the workspace selector returns. The prop does
 * not filter the list: it only adds the workspace's name to the title and, when absent, makes each
 * card name its own workspace. It must therefore match the workspace the selector goes by. Each
 * card reads its status, privacy and workspace from its own hooks, and a click activates the
 * service.
 */
export function ServicesSection({ workspace }: { workspace: Workspace | undefined }) {
  const { t } = useTranslator();
  const services = useAppStore(selectWorkspaceServices);
  return (
    <HomeSection
      testId="services"
      title={[t('home.servicesTitle'), workspace?.name].filter(Boolean).join(' · ')}
      action={
        <Button variant="ghost" size="sm" onClick={() => openSettingsAt('services', undefined, { tab: 'installed' })}>
          {t('home.manage')}
        </Button>
      }
    >
      <div className={CARD_GRID_CLASS}>
        {services.map((service) => (
          <ServiceCard key={service.id} service={service} showWorkspace={!workspace} />
        ))}
      </div>
    </HomeSection>
  );
}

/**
 * Gathers what a card shows about the running state. The selector builds a new object on each run,
 * so useShallow compares the three fields instead. Without it, each store change would look like a
 * new status to each card.
 */
function useStatus(service: ServiceInstance) {
  const translator = useTranslator();
  return useAppStore(
    useShallow((app) => {
      // There may be no entry for a service. The state then stays undefined, and the key and label
      // are worked out without it.
      const runtime = app.states[service.id];
      const state = runtime && displayServiceState(service, runtime, app);
      const key = serviceStatusKey(service, state);
      // A service with its badge switched off shows zero here, whatever its state reports. With
      // the badge on, a missing state also counts as zero.
      const unread = service.showBadge ? (state?.unread ?? 0) : 0;
      return { text: serviceStatusLabel(translator, key, state), hasFailed: key === 'error', unread };
    }),
  );
}

/**
 * Failure is shown by colouring the status text, and muting is passed on to the count pill without
 * changing the number.
 */
function ServiceCard({ service, showWorkspace }: { service: ServiceInstance; showWorkspace: boolean }) {
  const { t } = useTranslator();
  const { id, type, name, iconDataUrl, muted, workspaceId } = service;
  const { text, hasFailed, unread } = useStatus(service);
  // One result feeds two places: the marker on the icon and the VPN or proxy word in the line
  // below. Without a kind, that word and its dot are left out.
  const privacy = useServicePrivacy(service, false);
  // Stays undefined when the section already names the workspace, and also when the service's
  // workspaceId matches none. In both cases the line ends without the coloured dot and the name.
  const workspace = useAppStore(({ workspaces }) =>
    showWorkspace ? workspaces.find((known) => known.id === workspaceId) : undefined,
  );
  return (
    <CardButton
      label={t('home.openService', { name })}
      color={useServiceColor(service)}
      onClick={() => void activateService(id)}
    >
      <span className="flex items-center gap-3">
        <span className="relative shrink-0">
          <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={40} />
          <PrivacyMarker privacy={privacy} className="absolute -top-1 -left-1 ring-2 ring-surface" />
        </span>
        <span className="min-w-0 flex-1">
          <span className="line-clamp-2 font-medium text-body leading-5 [overflow-wrap:anywhere]">{name}</span>
          <span className="flex items-center gap-1.5 overflow-hidden text-caption text-muted">
            <span className={cn('max-w-full shrink-0 truncate', hasFailed && 'text-danger')}>{text}</span>
            {/* A badge would break the name above, or make all cards beside this one taller. */}
            {privacy.kind && (
              <>
                <span aria-hidden>·</span>
                <span className={cn('shrink-0', privacy.profileError && 'text-danger')}>
                  {t(privacy.kind === 'vpn' ? 'topbar.vpnChip' : 'topbar.proxyChip')}
                </span>
              </>
            )}
            {workspace && (
              <>
                <span aria-hidden>·</span>
                <span aria-hidden className="size-1.5 shrink-0 rounded-full" style={{ background: workspace.color }} />
                <span className="truncate">{workspace.name}</span>
              </>
            )}
          </span>
        </span>
        <CountPill count={unread} isMuted={muted} />
      </span>
      <AssistantBadges {...service.ai} />
    </CardButton>
  );
}

/**
 * Tells what the assistant may do with this service, with one badge for each permission granted.
 */
function AssistantBadges({ read, send }: ServiceInstance['ai']) {
  const { t } = useTranslator();
  const isPaired = useAppStore(({ hub }) => isHubPaired(hub));
  // A permission that is off leaves false in the array, which the filter removes. With read on and
  // send off, one translated name remains, and it serves as both badge text and key.
  const permissions = [read && t('topbar.aiRead'), send && t('topbar.aiSend')].filter((name) => name !== false);
  // This return has to stay below the hooks, as React needs them to run in the same order on each
  // render. Permissions alone are not enough: without a paired hub no badge appears.
  if (!isPaired || permissions.length === 0) return null;
  return (
    <span className="mt-3 flex flex-wrap gap-1">
      {permissions.map((permission) => (
        <StatusBadge key={permission} tone="accent">
          {t('topbar.aiChip', { permission })}
        </StatusBadge>
      ))}
    </span>
  );
}
