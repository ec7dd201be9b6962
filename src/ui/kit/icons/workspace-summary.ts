// The counts on a workspace's avatar. Whoever shows them is drawn again only when one of its own numbers changes.
import { useShallow } from 'zustand/react/shallow';
import { useAppStore } from '../../state/store/app-store';
import { type WorkspaceCounts, workspaceCounters } from '../../state/store/counts';

export const useWorkspaceSummary = (id: string): WorkspaceCounts | null =>
  useAppStore(
    useShallow(({ workspaces, services, states }) => {
      const workspace = workspaces.find((known) => known.id === id);
      return workspace ? (workspaceCounters([workspace], services, states)[id] ?? null) : null;
    }),
  );
