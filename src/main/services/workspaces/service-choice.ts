// Picks the service to show when a workspace is opened, and when the application starts.
import type { ServiceInstance } from '../../../shared/services/service';

type Candidate = Pick<ServiceInstance, 'id' | 'enabled' | 'workspaceId'>;

/** `id` null shows no service. */
export type ServiceChoice = { change: false } | { change: true; id: string | null };

export function pickServiceForWorkspace(
  services: readonly Candidate[],
  workspaceId: string | null,
  shownId: string | null,
): ServiceChoice {
  if (workspaceId === null) return { change: false };
  const members = services.filter((service) => service.workspaceId === workspaceId);
  if (members.some(({ id }) => id === shownId)) return { change: false };
  return { change: true, id: (members.find(({ enabled }) => enabled) ?? members[0])?.id ?? null };
}

export type RestoreFacts = {
  /** The user wants the last service back. */
  restore: boolean;
  lastServiceId: string | null;
  /** The last service as an older version kept it. */
  legacyLast: string | null;
  services: readonly Candidate[];
  activeWorkspace: string | null;
};

export function pickRestoreTarget({
  restore,
  lastServiceId,
  legacyLast,
  services,
  activeWorkspace,
}: RestoreFacts): string | null {
  if (!restore) return null;
  const wanted = lastServiceId ?? legacyLast;
  const target = services.find(({ id }) => id === wanted)?.id ?? null;
  const choice = pickServiceForWorkspace(services, activeWorkspace, target);
  return choice.change ? choice.id : target;
}
