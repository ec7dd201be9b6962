// One service in the sidebar's list: a tile that can be opened and asked for its menu, with its name below.
import { lazy, memo } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { cn } from '../../kit/controls/class-names';
import { ContextMenuArea } from '../../kit/controls/context-menu-area';
import { Tooltip } from '../../kit/controls/tooltip';
import { EdgeBar } from '../../kit/sidebar/edge-bar';
import { activateService } from '../../logic/actions/services';
import { type SidebarMetrics, tileBox } from '../../logic/theme/sidebar-metrics';
import { CONTENT_AREA_ID } from '../../logic/view-host/content-area-id';
import type { AppState } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { selectActiveWorkspaceId } from '../../state/store/selectors';
import { useTranslator } from '../../texts/ui-translator';
import { hasJustDragged } from './click-after-drag';
import { countedUnread, useIsServiceShown, useServiceFacts } from './service-facts';
import { serviceTooltipLines } from './service-tooltip-lines';
import { TileContent, tileClass } from './tile-look';
import { usePrewarmOnHover } from './use-prewarm-on-hover';

const ServiceContextMenu = lazy(async () => ({ default: (await import('./service-context-menu')).ServiceContextMenu }));

export type SidebarRowProps = {
  service: ServiceInstance;
  /** Its place among the services that are listed. */
  index: number;
  total: number;
  metrics: SidebarMetrics;
  /** Only one tile of the list can be reached with the Tab key. */
  isTabStop: boolean;
  onFocusItem: (id: string) => void;
};

/** In the list of all services each one says where it belongs. */
const workspaceNameFor = (service: ServiceInstance) => (state: AppState) => {
  if (selectActiveWorkspaceId(state) !== null) return null;
  return state.workspaces.find(({ id }) => id === service.workspaceId)?.name ?? null;
};

export const SidebarRow = memo(function ServiceTile({
  service,
  index,
  total,
  metrics,
  isTabStop,
  onFocusItem,
}: SidebarRowProps) {
  const translator = useTranslator();
  const facts = useServiceFacts(service);
  const isShown = useIsServiceShown(service.id);
  const workspaceName = useAppStore(workspaceNameFor(service));
  const prewarm = usePrewarmOnHover(service.id);
  const lines = serviceTooltipLines(translator, { ...facts, service, workspaceName, now: Date.now() });

  return (
    <>
      {(isShown || countedUnread(service, facts.state) > 0) && <EdgeBar item={metrics.item} isOpen={isShown} />}
      <ContextMenuArea
        content={<ServiceContextMenu service={service} index={index} total={total} />}
        testId="service-menu"
      >
        <div>
          <Tooltip content={{ title: service.name, lines }} side="right" sideOffset={14}>
            <button
              type="button"
              role="tab"
              aria-label={translator.t('a11y.serviceItem', { name: service.name, status: lines.join(' · ') })}
              aria-selected={isShown}
              aria-controls={CONTENT_AREA_ID}
              tabIndex={isTabStop ? 0 : -1}
              data-service-id={service.id}
              data-status={facts.status}
              data-ai-busy={Boolean(facts.state.aiBusy) || undefined}
              data-unresponsive={facts.state.error?.kind === 'unresponsive' || undefined}
              onClick={() => {
                if (!hasJustDragged()) void activateService(service.id);
              }}
              onFocus={() => onFocusItem(service.id)}
              {...prewarm}
              className={cn(
                tileClass(facts, isShown),
                'shadow-low transition-[background-color,border-color,scale] duration-150 active:scale-96',
                !isShown && 'hover:border-line-strong hover:bg-surface-hover',
              )}
              style={tileBox(metrics)}
            >
              <TileContent service={service} facts={facts} metrics={metrics} />
            </button>
          </Tooltip>
        </div>
      </ContextMenuArea>
      {metrics.label && (
        <span
          aria-hidden // the tile says its name itself
          className={cn(
            'wrap-anywhere mt-1 line-clamp-2 text-center text-[10.5px] leading-[13px]',
            isShown ? 'text-foreground' : 'text-muted', // bolder letters could need another line, and move the tiles below
          )}
          style={{ maxWidth: metrics.labelWidth }}
        >
          {service.name}
        </span>
      )}
    </>
  );
});
