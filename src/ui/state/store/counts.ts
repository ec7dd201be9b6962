// Numbers that the shell shows about many services at once. They are pure, for use inside store selectors.
import type { ServiceRuntimeStates } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import type { Workspace } from '../../../shared/services/workspace';

export const MAX_BADGE = 1_000_000; // the core takes no larger count

type Services = readonly ServiceInstance[];

const unreadOf = (states: ServiceRuntimeStates, id: string) => Math.max(0, states[id]?.unread ?? 0);
const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

export const countsForBadge = (service: ServiceInstance) => service.enabled && service.showBadge && !service.muted;

export const unreadTotal = (services: Services, states: ServiceRuntimeStates) =>
  sum(services.filter(countsForBadge).map(({ id }) => unreadOf(states, id)));

export const servicesWithUnread = (services: Services, states: ServiceRuntimeStates) =>
  services.filter((service) => countsForBadge(service) && unreadOf(states, service.id) > 0).length;

/** Services that only show a dot add no number. */
export function serviceBadgeTotal(services: Services, states: ServiceRuntimeStates): number {
  const counted = services.filter((service) => countsForBadge(service) && service.badgeStyle !== 'dot');
  return Math.min(MAX_BADGE, sum(counted.map(({ id }) => Math.floor(unreadOf(states, id)))));
}

export type WorkspaceCounts = { services: number; unread: number; mutedUnread: number; problems: number };

export function workspaceCounters(
  workspaces: readonly Workspace[],
  services: Services,
  states: ServiceRuntimeStates,
): Record<string, WorkspaceCounts> {
  const counters = Object.fromEntries(
    workspaces.map(({ id }) => [id, { services: 0, unread: 0, mutedUnread: 0, problems: 0 }]),
  );
  for (const service of services) {
    const counts = counters[service.workspaceId ?? ''];
    if (!counts) continue;
    counts.services++;
    if (!service.enabled) continue;
    if (service.showBadge) counts[service.muted ? 'mutedUnread' : 'unread'] += unreadOf(states, service.id);
    if (states[service.id]?.status === 'error') counts.problems++;
  }
  return counters;
}

export type ServiceStatusBreakdown = {
  ready: number;
  error: number;
  disabled: number;
  hibernated: number;
  errorIds: string[];
};

export function serviceStatusBreakdown(services: Services, states: ServiceRuntimeStates): ServiceStatusBreakdown {
  const breakdown: ServiceStatusBreakdown = { ready: 0, error: 0, disabled: 0, hibernated: 0, errorIds: [] };
  for (const { id, enabled } of services) {
    const status = states[id]?.status;
    if (!enabled) breakdown.disabled++;
    else if (status === 'hibernated') breakdown.hibernated++;
    else if (status === 'error') {
      breakdown.error++;
      breakdown.errorIds.push(id);
    } else breakdown.ready++;
  }
  return breakdown;
}
