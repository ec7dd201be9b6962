// How a service looks in the sidebar: its icon and, around it, everything one should notice without opening it.
import type { ServiceInstance } from '../../../shared/services/service';
import { cn } from '../../kit/controls/class-names';
import { PrivacyMarker } from '../../kit/icons/privacy-marker';
import { ServiceIcon } from '../../kit/icons/service-icon';
import { UnreadBadge, UnreadDot } from '../../kit/icons/unread-badge';
import { isTight, type SidebarMetrics } from '../../logic/theme/sidebar-metrics';
import { AccountInitialsBadge } from '../account-initials/account-initials-badge';
import { CallMarker } from './call-marker';
import { countedUnread, type ServiceFacts } from './service-facts';
import { resolveStatusMarker, StatusMarker } from './status-marker';
import './sidebar.css';

export type TileLookProps = { service: ServiceInstance; facts: ServiceFacts; metrics: SidebarMetrics };

function UnreadMark({ service, facts, metrics }: TileLookProps) {
  const unread = countedUnread(service, facts.state);
  if (unread === 0) return null;
  if (service.muted || service.badgeStyle === 'dot') {
    return <UnreadDot isMuted={service.muted} className="absolute -top-[3px] -right-[3px]" />;
  }
  const isSmall = isTight(metrics);
  // Higher up it would cover the name below the tile above.
  const place = isSmall && metrics.label ? '-top-0.5' : '-top-1.5';
  return <UnreadBadge count={unread} isSmall={isSmall} className={cn('absolute -right-1.5', place)} />;
}

function iconClass({ status, isLocked }: ServiceFacts) {
  if (status === 'hibernated' || status === 'transfer') return 'opacity-45 grayscale';
  return isLocked && 'opacity-70';
}

export function TileContent({ service, facts, metrics }: TileLookProps) {
  const { state, status, privacy } = facts;
  const marker = resolveStatusMarker(facts);
  const markerSize = isTight(metrics) ? 'size-3' : 'size-3.5';
  const isAssistantBusy = service.enabled && Boolean(state.aiBusy);
  return (
    <>
      {isAssistantBusy && (
        <span
          data-kind="assistant"
          className="tile-ring keep-motion -inset-[5px]"
          style={{ borderRadius: metrics.radius + 4 }}
        />
      )}
      {status === 'loading' && !isAssistantBusy && (
        <span data-kind="loading" className="tile-ring keep-motion -inset-px rounded-[inherit]" />
      )}
      <ServiceIcon
        type={service.type}
        name={service.name}
        icon={service.iconDataUrl}
        size={metrics.glyph}
        className={cn('transition-[opacity,filter] duration-200', iconClass(facts))}
      />
      {facts.call && <CallMarker state={facts.call} radius={metrics.radius} isSmall={isTight(metrics)} />}
      <UnreadMark service={service} facts={facts} metrics={metrics} />
      {marker && <StatusMarker kind={marker} className={cn('absolute -bottom-[3px] -left-[3px]', markerSize)} />}
      <PrivacyMarker
        privacy={privacy}
        className={cn('absolute -top-[3px] -left-[3px] outline-2 outline-frame', markerSize)}
      />
      <AccountInitialsBadge serviceId={service.id} size={isTight(metrics) ? 'sm' : 'md'} />
    </>
  );
}

export const tileClass = ({ status }: ServiceFacts, isShown: boolean) =>
  cn(
    'relative isolate flex shrink-0 items-center justify-center border bg-surface',
    isShown ? 'border-accent bg-linear-to-b from-accent-soft to-accent-soft' : 'border-line',
    status === 'error' && 'border-danger-line',
    status === 'disabled' && 'opacity-40 grayscale',
  );
