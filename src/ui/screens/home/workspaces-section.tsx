// A card for each workspace.
import { BellOff, Plus } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import type { Workspace } from '../../../shared/services/workspace';
import { Button } from '../../kit/controls/button';
import { CountPill } from '../../kit/icons/count-pill';
import { StatusBadge } from '../../kit/icons/status-badge';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import { activateWorkspace } from '../../logic/actions/workspaces';
import { openWorkspaceEditor } from '../../logic/dialogs/dialog-store';
import { displayServiceStates } from '../../logic/model/display-service-state';
import { useAppStore } from '../../state/store/app-store';
import { workspaceCounters } from '../../state/store/counts';
import { useTranslator } from '../../texts/ui-translator';
import { CardButton } from './card-button';
import { CARD_GRID_CLASS, HomeSection } from './home-blocks';

/**
 * Shows a card for each stored workspace, with a button in the header that opens the workspace
 * editor. Each card works out its own counters from the services assigned to it, and a click
 * activates its workspace. With no workspaces the whole section is gone, including that button.
 */
export function WorkspacesSection() {
  const { t } = useTranslator();
  const workspaces = useAppStore((state) => state.workspaces);
  // Comes after the hooks on purpose: they have to run on each render, also when there is nothing
  // to show.
  if (workspaces.length === 0) return null;
  return (
    <HomeSection
      testId="workspaces"
      title={t('home.workspacesTitle')}
      action={
        <Button variant="ghost" size="sm" onClick={() => openWorkspaceEditor()}>
          <Plus aria-hidden />
          {t('workspaces.add')}
        </Button>
      }
    >
      <div className={CARD_GRID_CLASS}>
        {workspaces.map((workspace) => (
          <WorkspaceCard key={workspace.id} workspace={workspace} />
        ))}
      </div>
    </HomeSection>
  );
}

/**
 * The muted flag adds the bell and is passed to the count pill, but leaves the counters as they
 * are. The problem badge appears only from one problem upwards.
 */
function WorkspaceCard({ workspace }: { workspace: Workspace }) {
  const { t, tp } = useTranslator();
  const { id, name, color, muted } = workspace;
  // Runs on each store change, but the card renders again only when one of its counters differs,
  // since useShallow compares the fields of the result.
  const counts = useAppStore(
    useShallow((state) => {
      // Goes by the workspaceId of all stored services, not by the active workspace, so cards of
      // inactive workspaces have counts too. A service whose workspaceId matches no workspace is
      // counted on none of the cards.
      const services = state.services.filter((service) => service.workspaceId === id);
      // The counters come back keyed by workspace id. Only this workspace is passed in, so only
      // its entry is read, and the assertion relies on that entry existing even for a workspace
      // without services.
      return workspaceCounters([workspace], services, displayServiceStates(services, state))[id]!;
    }),
  );
  return (
    <CardButton label={t('workspaces.switchTo', { name })} color={color} onClick={() => void activateWorkspace(id)}>
      <span className="flex items-center gap-3">
        <WorkspaceAvatar workspace={workspace} size={40} />
        <span className="min-w-0 flex-1">
          <span title={name} className="block truncate font-medium text-body">
            {name}
          </span>
          <span className="flex items-center gap-1.5 text-caption text-muted">
            {tp('workspaces.services', counts.services)}
            {muted && (
              <span title={t('workspaces.muted')}>
                <BellOff aria-hidden className="size-3" />
                <span className="sr-only">{t('workspaces.muted')}</span>
              </span>
            )}
          </span>
        </span>
        <CountPill count={counts.unread} isMuted={muted} />
      </span>
      {counts.problems > 0 && (
        <StatusBadge tone="danger" className="mt-3 self-start">
          {tp('workspaces.problems', counts.problems)}
        </StatusBadge>
      )}
    </CardButton>
  );
}
