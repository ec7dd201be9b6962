// What every screen asks of the main store: which service and workspace are active, and whether a page can be shown.
import type { ServiceInstance } from '../../../shared/services/service';
import type { Workspace } from '../../../shared/services/workspace';
import { isTeamPanelOpen, teamStatusResource } from '../live-resources/team-status';
import type { AppState } from './app-state';
import { useAppStore } from './app-store';

export const selectActiveService = ({ services, activeId }: AppState): ServiceInstance | undefined =>
  services.find(({ id }) => id === activeId);

/** An id that names no workspace means all services. */
export const resolveActiveWorkspaceId = (id: string | null, workspaces: readonly Workspace[]) =>
  workspaces.some((workspace) => workspace.id === id) ? id : null;

export const selectActiveWorkspaceId = ({ activeWorkspaceId, workspaces }: AppState) =>
  resolveActiveWorkspaceId(activeWorkspaceId, workspaces);

export const selectActiveWorkspace = (state: AppState): Workspace | undefined => {
  const activeId = selectActiveWorkspaceId(state);
  return state.workspaces.find(({ id }) => id === activeId);
};

type ServiceList = readonly ServiceInstance[];

/** All services for no workspace. */
export const servicesOfWorkspace = (services: ServiceList, workspaceId: string | null): ServiceList =>
  workspaceId === null ? services : services.filter((service) => (service.workspaceId ?? null) === workspaceId);

// Selectors run on every change of the store and must answer the same list while nothing in it has changed.
let lastAsked: { services: ServiceList; workspaceId: string | null; answer: ServiceList } | undefined;

export function selectWorkspaceServices(state: AppState): ServiceList {
  const { services } = state;
  const workspaceId = selectActiveWorkspaceId(state);
  if (lastAsked?.services !== services || lastAsked.workspaceId !== workspaceId) {
    lastAsked = { services, workspaceId, answer: servicesOfWorkspace(services, workspaceId) };
  }
  return lastAsked.answer;
}

export const isAppLocked = ({ lock }: AppState) => lock.locked;
export const isServiceProtected = ({ lock }: Pick<AppState, 'lock'>, id: string) =>
  lock.protectedServices?.includes(id) === true;
export const isServiceLocked = ({ lock }: Pick<AppState, 'lock'>, id: string) =>
  lock.lockedServices?.includes(id) === true;

/** Whether the service's page may come up when the service is opened. */
export function isServiceOpenable(state: AppState, id: string): boolean {
  const service = state.services.find((known) => known.id === id);
  if (!service?.enabled || isServiceLocked(state, id)) return false;
  const runtime = state.states[id];
  if (!runtime) return true;
  const hasFailed = runtime.status === 'error' && runtime.error?.retrying !== true;
  return !hasFailed && runtime.status !== 'hibernated' && !runtime.transfer && !runtime.aiBusy;
}

export const canShowServicePage = (state: AppState, id: string) =>
  isServiceOpenable(state, id) && state.states[id]?.status !== 'error';

export const isActiveServiceShowing = (state: AppState) =>
  state.activeId !== null && isServiceOpenable(state, state.activeId);

export const isActiveServicePageShowing = (state: AppState) =>
  state.activeId !== null && canShowServicePage(state, state.activeId);

export const isServiceViewShowing = () => isActiveServiceShowing(useAppStore.getState()) || isTeamPanelOpen();

/** While a page of the core lies in the content area, whatever is drawn above it needs an overlay lease. */
export function useServiceViewShowing(): boolean {
  const isServiceShowing = useAppStore(isActiveServiceShowing);
  const isPanelShowing = teamStatusResource.store(isTeamPanelOpen);
  return isServiceShowing || isPanelShowing;
}
