// Steps through the list of services, and moves within it.
import type { ServiceInstance } from '../../../shared/services/service';

export type Step = 1 | -1;

/** Goes round at both ends; from nowhere it starts at the end it comes from. */
export function nextServiceId(ids: readonly string[], currentId: string | null, step: Step): string | null {
  const place = currentId === null ? -1 : ids.indexOf(currentId);
  if (place < 0) return ids.at(step === 1 ? 0 : -1) ?? null;
  return ids.at((place + step) % ids.length) ?? null;
}

/** Which service a switch of the workspace shows; the home screen stays. */
export function serviceAfterWorkspaceSwitch(
  services: readonly ServiceInstance[],
  workspaceId: string | null,
  activeId: string | null,
): string | null {
  if (activeId === null || workspaceId === null) return activeId;
  const members = services.filter((service) => service.workspaceId === workspaceId);
  return members.some(({ id }) => id === activeId) ? activeId : (members[0]?.id ?? null);
}

/**
 * Moves a service past its visible neighbour. The services of other workspaces lie in between and keep their places.
 * Answers null when there is nothing to move.
 */
export function moveAmongVisible(
  allIds: readonly string[],
  visibleIds: readonly string[],
  id: string,
  step: Step,
): string[] | null {
  const place = visibleIds.indexOf(id);
  const neighbour = place < 0 ? undefined : visibleIds[place + step];
  if (neighbour === undefined || !allIds.includes(id)) return null;
  const others = allIds.filter((other) => other !== id);
  const target = others.indexOf(neighbour) + (step === 1 ? 1 : 0);
  return others.toSpliced(target, 0, id);
}

/** For a service dropped on another one: it takes that one's place. */
export function moveIdTo(ids: readonly string[], id: string, targetId: string): readonly string[] {
  const target = ids.indexOf(targetId);
  if (id === targetId || target < 0 || !ids.includes(id)) return ids;
  return ids.filter((other) => other !== id).toSpliced(target, 0, id);
}
