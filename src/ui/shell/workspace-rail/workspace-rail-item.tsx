// A workspace in the rail, with what is new in it. A service can be dropped on it.
import { BellOff } from 'lucide-react';
import { lazy } from 'react';
import type { Workspace } from '../../../shared/services/workspace';
import { ContextMenuArea } from '../../kit/controls/context-menu-area';
import { UnreadBadge, UnreadDot } from '../../kit/icons/unread-badge';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import { useWorkspaceSummary } from '../../kit/icons/workspace-summary';
import { activateWorkspace } from '../../logic/actions/workspaces';
import { useTranslator } from '../../texts/ui-translator';
import { useWorkspaceDrop } from '../sidebar/service-drag';
import { RailButton } from './rail-button';
import { useWorkspaceKeys } from './workspace-keys';

const WorkspaceMenu = lazy(async () => ({ default: (await import('./workspace-menu')).WorkspaceMenu }));

export type WorkspaceRailItemProps = {
  workspace: Workspace;
  index: number;
  size: number;
  isActive: boolean;
};

export function WorkspaceRailItem({ workspace, index, size, isActive }: WorkspaceRailItemProps) {
  const { id, name, muted } = workspace;
  const { t, tp } = useTranslator();
  const keys = useWorkspaceKeys(index);
  const { services = 0, unread = 0, mutedUnread = 0, problems = 0 } = useWorkspaceSummary(id) ?? {};
  const { setNodeRef, isOver } = useWorkspaceDrop(id);
  const detail = [
    tp('workspaces.services', services),
    unread > 0 && tp('workspaces.unread', unread),
    problems > 0 && tp('workspaces.problems', problems),
    muted && t('workspaces.muted'),
    isOver && t('workspaces.dropOn', { name }),
  ];

  return (
    <ContextMenuArea content={<WorkspaceMenu workspace={workspace} />} testId="workspace-menu">
      <div ref={setNodeRef}>
        <RailButton
          label={name}
          detail={detail.filter(Boolean).join(' · ')}
          keys={keys}
          isActive={isActive}
          isDropTarget={isOver}
          onSelect={() => void activateWorkspace(id)}
          testId="workspace-tab"
        >
          <WorkspaceAvatar workspace={workspace} size={size} active={isActive} />
          {unread > 0 && <UnreadBadge count={unread} isMuted={muted} isSmall className="absolute -top-1.5 -right-2" />}
          {unread === 0 && mutedUnread > 0 && <UnreadDot isMuted className="absolute top-0 right-0 size-2" />}
          {muted && (
            <span className="absolute right-0 bottom-0 flex size-3 items-center justify-center rounded-full border border-line-strong bg-raised text-muted">
              <BellOff aria-hidden strokeWidth={2.8} className="size-[62%]" />
            </span>
          )}
        </RailButton>
      </div>
    </ContextMenuArea>
  );
}
