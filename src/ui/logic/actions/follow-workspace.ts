// Which workspace is shown, apart from which service is.
import { getBridge } from '../../state/bridge/bridge';
import { useAppStore } from '../../state/store/app-store';
import { resolveActiveWorkspaceId, selectActiveService, selectActiveWorkspaceId } from '../../state/store/selectors';
import { setActiveWorkspaceOptimistic } from '../../state/store/workspaces';
import { reportFailure } from './attempt';

let latestActivation = 0;

/** Answers a test whether this is still the latest choice: only that one may be taken back. */
export function beginWorkspaceActivation(): () => boolean {
  const activation = ++latestActivation;
  return () => activation === latestActivation;
}

/** Leaves the active service alone. */
export async function activateWorkspaceOnly(id: string | null) {
  if (id === selectActiveWorkspaceId(useAppStore.getState())) return;
  const isLatest = beginWorkspaceActivation();
  setActiveWorkspaceOptimistic(id);
  try {
    await getBridge().invoke('workspaces:activate', id);
  } catch (error) {
    if (isLatest()) setActiveWorkspaceOptimistic(useAppStore.getState().activeWorkspaceBase);
    reportFailure('workspaces.failed', error);
  }
}

/** After a service of another workspace was opened, that workspace is shown, so that the service is in its list. */
export function followActiveServiceWorkspace() {
  const state = useAppStore.getState();
  const workspaceId = selectActiveWorkspaceId(state);
  const service = selectActiveService(state);
  if (workspaceId === null || !service || service.workspaceId === workspaceId) return;
  void activateWorkspaceOnly(resolveActiveWorkspaceId(service.workspaceId ?? null, state.workspaces));
}
