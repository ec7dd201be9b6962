// Changes to the workspaces slice: the list and the active workspace.
import type { Workspace } from '../../../shared/services/workspace';
import type { AppState, WorkspaceChange } from './app-state';
import { useAppStore } from './app-store';
import { applyListChange } from './list-changes';
import { foldPending, withoutPending } from './pending';

type WorkspaceList = readonly Workspace[];

/**
 * A shallow merge: a nested object in the patch replaces the old one whole, and a key that is
 * present with the value undefined overwrites what was there.
 */
const mergeTopLevel = (workspace: Workspace, patch: Partial<Workspace>): Workspace => ({ ...workspace, ...patch });

/**
 * Pending changes are laid over whatever list is confirmed now. A patch or removal whose workspace
 * has meanwhile left that list simply changes nothing.
 */
const shown = ({ workspacesBase, workspacesPending }: Pick<AppState, 'workspacesBase' | 'workspacesPending'>) => ({
  workspacesBase,
  workspacesPending,
  workspaces: foldPending(workspacesBase, workspacesPending, (list, change) =>
    applyListChange(list, change, mergeTopLevel),
  ),
});

export const setWorkspacesBase = (workspacesBase: WorkspaceList) =>
  useAppStore.setState(({ workspacesPending }) => shown({ workspacesBase, workspacesPending }));

/**
 * `seq` is the handle by which `resolveWorkspaceOp` later finds this entry; until then the change
 * is applied again on each rebuild of the list.
 */
export const pushWorkspaceOp = (seq: number, change: WorkspaceChange) =>
  useAppStore.setState(({ workspacesBase, workspacesPending }) =>
    shown({ workspacesBase, workspacesPending: [...workspacesPending, { seq, change }] }),
  );

/** Without an update of the confirmed list the change disappears again. */
export const resolveWorkspaceOp = (seq: number, updateBase: (list: WorkspaceList) => WorkspaceList = (list) => list) =>
  useAppStore.setState(({ workspacesBase, workspacesPending }) =>
    shown({ workspacesBase: updateBase(workspacesBase), workspacesPending: withoutPending(workspacesPending, seq) }),
  );

export const setActiveWorkspaceBase = (id: string | null) =>
  useAppStore.setState({ activeWorkspaceBase: id, activeWorkspaceId: id });
/**
 * Only the shown id moves. `setSettingsBase` compares its workspace with the base, not with this
 * choice: with base 'a' and choice 'b', settings that still say 'a' leave 'b' in place, while
 * settings that say 'c' set both to 'c'.
 */
export const setActiveWorkspaceOptimistic = (activeWorkspaceId: string | null) =>
  useAppStore.setState({ activeWorkspaceId });
