// Adds up what the services contribute to the application's badge.
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { clampUnread } from '../../../shared/services/title-unread';

export type BadgeSummary = { count: number; dot: boolean };

type BadgeService = Pick<ServiceInstance, 'id' | 'enabled' | 'showBadge' | 'muted' | 'badgeStyle'>;

/** A service with a dot in place of a count only lights the dot. */
export function badgeSummary(services: readonly BadgeService[], states: ServiceRuntimeStates): BadgeSummary {
  let count = 0;
  let dot = false;
  for (const service of services) {
    if (!service.enabled || !service.showBadge || service.muted) continue;
    const unread = clampUnread(states[service.id]?.unread ?? 0);
    if (service.badgeStyle === 'dot') dot ||= unread > 0;
    else count += unread;
  }
  return { count: clampUnread(count), dot };
}
