// What the user does with workspaces.
import type { Workspace } from '../../../shared/services/workspace';
import { getBridge } from '../../state/bridge/bridge';
import type { WorkspaceChange } from '../../state/store/app-state';
import { useAppStore } from '../../state/store/app-store';
import { appendNew, reorderByIds, replaceById } from '../../state/store/list-changes';
import { resolveActiveWorkspaceId, selectActiveWorkspaceId } from '../../state/store/selectors';
import { revertActive, setActiveOptimistic } from '../../state/store/services';
import {
  pushWorkspaceOp,
  resolveWorkspaceOp,
  setActiveWorkspaceOptimistic,
  setWorkspacesBase,
} from '../../state/store/workspaces';
import { getTranslator } from '../../texts/ui-translator';
import { toast } from '../toasts/toast-queue';
import { type AppTextKey, attemptChange, type OptimisticSlice, reportFailure } from './attempt';
import { beginWorkspaceActivation } from './follow-workspace';
import { serviceAfterWorkspaceSwitch } from './list-steps';
import { updateService } from './services';

const workspacesSlice: OptimisticSlice<WorkspaceChange, readonly Workspace[]> = {
  push: pushWorkspaceOp,
  resolve: resolveWorkspaceOp,
};

/**
 * Null and unknown ids both give undefined, so callers can pass "no workspace" straight in.
 */
const workspaceOf = (id: string | null) => useAppStore.getState().workspaces.find((workspace) => workspace.id === id);

export type WorkspaceInput = Pick<Workspace, 'name' | 'icon' | 'color'>;
export type WorkspacePatch = Partial<WorkspaceInput & Pick<Workspace, 'muted'>>;

/** The services move in one by one; one that cannot move does not stop the others. */
export async function addWorkspace(
  input: WorkspaceInput,
  serviceIds: readonly string[] = [],
): Promise<Workspace | null> {
  // Declared outside the `try` so that the `catch` covers the request alone. Whatever happens in
  // the later steps is not reported as a failed creation.
  let workspace: Workspace;
  try {
    workspace = await getBridge().invoke('workspaces:add', input);
  } catch (error) {
    reportFailure('workspaces.editor.failed', error);
    return null;
  }
  // Nothing is shown ahead of the answer here, unlike in the other changes: the input has no id,
  // and the moves below need the one that comes back.
  setWorkspacesBase(appendNew(useAppStore.getState().workspacesBase, workspace));
  for (const id of serviceIds) await updateService(id, { workspaceId: workspace.id });
  return workspace;
}

export const updateWorkspace = (
  id: string,
  patch: WorkspacePatch,
  failureKey: AppTextKey = 'workspaces.failed',
): Promise<boolean> =>
  attemptChange(
    workspacesSlice,
    { kind: 'patch', id, patch },
    { failureKey, channel: 'workspaces:update', args: [id, patch] },
    (list, workspace: Workspace) => replaceById(list, workspace),
  );

/**
 * The answer to the request is not used. Once confirmed, the same `ids` are applied to the base
 * list as it is by then.
 */
export const reorderWorkspaces = (ids: readonly string[]): Promise<boolean> =>
  attemptChange(
    workspacesSlice,
    { kind: 'reorder', ids },
    { failureKey: 'settings.workspaces.reorderFailed', channel: 'workspaces:reorder', args: [ids] },
    (list) => reorderByIds(list, ids),
  );

export async function toggleWorkspaceMuted(id: string) {
  const workspace = workspaceOf(id);
  if (!workspace) return;
  const muted = !workspace.muted;
  if (!(await updateWorkspace(id, { muted }))) return;
  toast.info(getTranslator().t(muted ? 'workspaces.mutedToast' : 'workspaces.unmutedToast', { name: workspace.name }));
}

/** Its services go to the workspace `moveTo`, or to none. */
export async function removeWorkspace(id: string, moveTo: string | null): Promise<boolean> {
  // Read before the removal, since the toast needs the name when the workspace is no longer in the
  // list.
  const name = workspaceOf(id)?.name ?? '';
  const wasActive = useAppStore.getState().activeWorkspaceId === id;
  // Leaves the workspace before it is taken out of the list, so that the view does not stand on
  // something that is gone. If the removal fails, the branch at the end goes back to
  // `activeWorkspaceBase`, but only if this step was taken.
  if (wasActive) setActiveWorkspaceOptimistic(moveTo);
  const isRemoved = await attemptChange(
    workspacesSlice,
    { kind: 'remove', id },
    { failureKey: 'workspaces.failed', channel: 'workspaces:remove', args: [id, { moveServicesTo: moveTo }] },
    (list) => list.filter((workspace) => workspace.id !== id),
  );
  if (isRemoved) toast.success(getTranslator().t('workspaces.removeDialog.removed', { name }));
  else if (wasActive) setActiveWorkspaceOptimistic(useAppStore.getState().activeWorkspaceBase);
  return isRemoved;
}

export async function moveServiceToWorkspace(serviceId: string, workspaceId: string | null): Promise<boolean> {
  const service = useAppStore.getState().services.find(({ id }) => id === serviceId);
  // A service without a workspace may hold undefined, and `?? null` makes that equal to null.
  // Moving such a service to null therefore ends here with false, without a request or a toast.
  if (!service || (service.workspaceId ?? null) === workspaceId) return false;
  if (!(await updateService(serviceId, { workspaceId }))) return false;
  const { t } = getTranslator();
  const workspace = workspaceOf(workspaceId);
  toast.success(
    workspace
      ? t('workspaces.moved', { service: service.name, workspace: workspace.name })
      : t('workspaces.movedOut', { service: service.name }),
  );
  return true;
}

/** Null shows the services of all workspaces. Also opens a service of the workspace, unless the home screen is open. */
export async function activateWorkspace(id: string | null) {
  const state = useAppStore.getState();
  // Both sides of the comparison below are resolved ids, so choosing what is already shown sends
  // no request.
  const target = resolveActiveWorkspaceId(id, state.workspaces);
  if (target === selectActiveWorkspaceId(state)) return;
  // Taken before the first `await`. Afterwards `isLatest` tells whether another activation has
  // begun in the meantime.
  const isLatest = beginWorkspaceActivation();
  const serviceId = serviceAfterWorkspaceSwitch(state.services, target, state.activeId);
  setActiveWorkspaceOptimistic(target);
  if (serviceId !== state.activeId) setActiveOptimistic(serviceId);

  try {
    await getBridge().invoke('workspaces:activate', target);
  } catch (error) {
    // Only the latest activation may roll back. If the user went from A to B and then to C, a late
    // failure of B must not pull the view away from C. The failure is still reported.
    if (isLatest()) {
      setActiveWorkspaceOptimistic(useAppStore.getState().activeWorkspaceBase);
      revertActive(serviceId);
    }
    reportFailure('workspaces.failed', error);
    return;
  }
  // The second request is needed only if the confirmed active service is not yet the one chosen
  // above. An activation that has been overtaken stops here too, so it cannot open its service
  // over a newer choice.
  if (!isLatest() || useAppStore.getState().activeBase === serviceId) return;
  try {
    await getBridge().invoke('services:activate', serviceId);
  } catch (error) {
    // Only the service goes back. The workspace switch was confirmed by the first request and
    // stays.
    revertActive(serviceId);
    reportFailure('toast.activateFailed', error);
  }
}

/** By its place in the list; -1 means all services. */
export async function activateWorkspaceAt(index: number) {
  // Index -1 finds no element and is handled on its own below; an index past the end finds none
  // either and does nothing.
  const workspace = useAppStore.getState().workspaces[index];
  if (index === -1) await activateWorkspace(null);
  else if (workspace) await activateWorkspace(workspace.id);
}
