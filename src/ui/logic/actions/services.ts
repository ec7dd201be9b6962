// What the user does with services: adding, changing, opening and moving them.
import { type IgnoredRequest, isIgnoredRequest } from '../../../shared/bridge/locked-service';
import type { AddServiceInput, ServiceInstance, ServicePatch } from '../../../shared/services/service';
import { getBridge } from '../../state/bridge/bridge';
import { cleanErrorText } from '../../state/bridge/error-text';
import { closeHvChat } from '../../state/chat/hv-chat-shell-store';
import { closeTeamPanel, isTeamPanelOpen } from '../../state/live-resources/team-status';
import type { ServiceChange } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { appendNew, reorderByIds, replaceById } from '../../state/store/list-changes';
import { nextOptimisticSeq } from '../../state/store/pending';
import { isServiceLocked, selectActiveService, selectWorkspaceServices } from '../../state/store/selectors';
import {
  pushServiceOp,
  resolveServiceOp,
  revertActive,
  setActiveOptimistic,
  setServicesBase,
} from '../../state/store/services';
import { getTranslator } from '../../texts/ui-translator';
import { toast } from '../toasts/toast-queue';
import { getOverlayCoordinator } from '../view-host/overlay';
import { getSwitchEngine } from '../view-host/page-switch';
import { type AppTextKey, attemptChange, type OptimisticSlice, reportFailure } from './attempt';
import { followActiveServiceWorkspace } from './follow-workspace';
import { moveAmongVisible, nextServiceId, type Step } from './list-steps';

const servicesSlice: OptimisticSlice<ServiceChange, readonly ServiceInstance[]> = {
  push: pushServiceOp,
  resolve: resolveServiceOp,
};

/** Shows nothing before the answer: only the core knows the new service's id. */
export async function addService(input: AddServiceInput): Promise<ServiceInstance | null> {
  try {
    const service = await getBridge().invoke('services:add', input);
    setServicesBase(appendNew(useAppStore.getState().servicesBase, service)); // a push may have brought it already
    return service;
  } catch (error) {
    reportFailure('addService.failed', error);
    return null;
  }
}

export const updateService = (
  id: string,
  patch: ServicePatch,
  failureKey: AppTextKey = 'toast.serviceFailed',
): Promise<boolean> =>
  attemptChange(
    servicesSlice,
    { kind: 'patch', id, patch },
    { failureKey, channel: 'services:update', args: [id, patch] },
    (list, service: ServiceInstance) => replaceById(list, service),
  );

/** The core takes the service off its list first and clears its data then, so a failure may come after the removal. */
export async function removeService(id: string): Promise<boolean> {
  const { services, activeId } = useAppStore.getState();
  const name = services.find((service) => service.id === id)?.name ?? '';
  const isListed = () => useAppStore.getState().servicesBase.some((service) => service.id === id);
  const seq = nextOptimisticSeq();
  if (activeId === id) setActiveOptimistic(null);
  pushServiceOp(seq, { kind: 'remove', id });
  try {
    await getBridge().invoke('services:remove', id, { clearData: true });
  } catch (error) {
    resolveServiceOp(seq);
    if (!isListed()) {
      toast.warning(getTranslator().t('serviceSettings.removedPartly', { name }), {
        description: cleanErrorText(error),
      });
      return true;
    }
    revertActive(null); // the home screen, if the service was open
    reportFailure('toast.serviceFailed', error);
    return false;
  }
  resolveServiceOp(seq, (list) => list.filter((service) => service.id !== id));
  toast.success(getTranslator().t('serviceSettings.removed', { name }));
  return true;
}

export const reorderServices = (ids: readonly string[]): Promise<boolean> =>
  attemptChange(
    servicesSlice,
    { kind: 'reorder', ids },
    { failureKey: 'toast.reorderFailed', channel: 'services:reorder', args: [ids] },
    (list) => reorderByIds(list, ids),
  );

const idsOf = (services: readonly ServiceInstance[]) => services.map(({ id }) => id);

/** Past its neighbour among the services of the active workspace; null when it is at the end already. */
export function moveServiceStep(id: string, step: Step): Promise<boolean> | null {
  const state = useAppStore.getState();
  const moved = moveAmongVisible(idsOf(state.services), idsOf(selectWorkspaceServices(state)), id, step);
  return moved && reorderServices(moved);
}

/** Opens the service at once, without the animation of a switch. */
export async function activateServiceNow(id: string | null) {
  setActiveOptimistic(id);
  getOverlayCoordinator().dropPlain(); // a menu or tooltip of the old page must not keep the new one hidden
  try {
    await getBridge().invoke('services:activate', id);
  } catch (error) {
    revertActive(id);
    reportFailure('toast.activateFailed', error);
    return;
  }
  followActiveServiceWorkspace();
}

/** Null shows the home screen. Opening what is open already only brings it back to the front. */
export async function activateService(id: string | null) {
  closeHvChat();
  if (id === useAppStore.getState().activeId) {
    if (isTeamPanelOpen()) await closeTeamPanel();
    return;
  }
  const engine = getSwitchEngine();
  if (id !== null && engine) return engine.go(id);
  engine?.cancel('replaced');
  await activateServiceNow(id);
}

/** It has nothing to show yet, and the page that was left must not pass for its own meanwhile. */
export async function openNewService(id: string) {
  closeHvChat();
  getSwitchEngine()?.cancel('replaced');
  await activateServiceNow(id);
}

export async function cycleService(step: Step) {
  const state = useAppStore.getState();
  const id = nextServiceId(idsOf(selectWorkspaceServices(state)), state.activeId, step);
  if (id !== null) await activateService(id);
}

export type ServiceActionChannel = IgnoredRequest | 'services:wake' | 'services:openDevTools';

export async function serviceAction(channel: ServiceActionChannel, id: string) {
  if (isIgnoredRequest(channel) && isServiceLocked(useAppStore.getState(), id)) return;
  try {
    await getBridge().invoke(channel, id);
  } catch (error) {
    reportFailure('toast.actionFailed', error, { detail: channel.slice(channel.indexOf(':') + 1) });
  }
}

export async function reloadActiveService() {
  const service = selectActiveService(useAppStore.getState());
  if (service) await serviceAction('services:reload', service.id);
}
