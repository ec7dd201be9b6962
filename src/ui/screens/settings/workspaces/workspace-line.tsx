// One workspace, with what can be done about it.
import { ArrowDown, ArrowUp, Bell, BellOff, Pencil, Trash2 } from 'lucide-react';
import type { Workspace } from '../../../../shared/services/workspace';
import { Button, type ButtonProps } from '../../../kit/controls/button';
import { MenuItem, MenuSeparator } from '../../../kit/controls/menu';
import { StatusBadge } from '../../../kit/icons/status-badge';
import { WorkspaceAvatar } from '../../../kit/icons/workspace-avatar';
import { OverflowMenu } from '../../../kit/settings-widgets/overflow-menu';
import { reorderWorkspaces, updateWorkspace } from '../../../logic/actions/workspaces';
import { openWorkspaceEditor, openWorkspaceRemove } from '../../../logic/dialogs/dialog-store';
import { useAppStore } from '../../../state/store/app-store';
import { selectActiveWorkspaceId } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * Shows one workspace with its badges, its number of services, and buttons to move, edit, mute or
 * remove it. `move` takes the order from the store at the moment of the click, shifts one id by a
 * step and sends the complete new order. The line itself only knows its place in the list, which
 * has to match the order in the store. Editing and removing open dialogs, while muting is saved
 * directly.
 */
function move(place: number, step: 1 | -1) {
  const ids = useAppStore.getState().workspaces.map(({ id }) => id);
  // A place beyond the end of the list removes nothing and leaves `moved` undefined, so no request
  // is sent.
  const [moved] = ids.splice(place, 1);
  // The target place counts in the list without the moved id. From a, b, c, moving place 0 down
  // leaves b, c and inserts at 1, which gives b, a, c. Place 0 must not move up: the index -1
  // would count from the end. The disabled buttons at both ends prevent that.
  if (moved) void reorderWorkspaces(ids.toSpliced(place + step, 0, moved));
}

export function WorkspaceLine({ workspace, place }: { workspace: Workspace; place: number }) {
  const { t, tp } = useTranslator();
  const { id, name, muted } = workspace;
  // The selector gives a plain boolean, so a line renders again only when it becomes or stops
  // being the active one.
  const isActive = useAppStore((state) => selectActiveWorkspaceId(state) === id);
  const isLast = useAppStore(({ workspaces }) => place === workspaces.length - 1);
  // The length is taken inside the selector. The filtered array would be a new object each time
  // and would look like a change at every update of the store.
  const serviceCount = useAppStore(({ services }) => services.filter(({ workspaceId }) => workspaceId === id).length);
  // Shared by the pencil button and the menu item, so both open the same editor.
  const edit = () => openWorkspaceEditor(id, null, { nested: true });
  return (
    <div className="flex min-h-14 items-center gap-3 px-4 py-2">
      <WorkspaceAvatar workspace={workspace} size={32} />
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className="truncate font-medium text-body-sm">{name}</span>
          {isActive && <StatusBadge tone="accent">{t('settings.workspaces.activeBadge')}</StatusBadge>}
          {muted && (
            <StatusBadge>
              <BellOff aria-hidden />
              {t('settings.workspaces.mutedBadge')}
            </StatusBadge>
          )}
        </p>
        <p className="text-caption text-muted">{tp('workspaces.services', serviceCount)}</p>
      </div>
      <div className="flex shrink-0 items-center gap-0.5">
        <IconButton
          name={name}
          label={t('settings.workspaces.moveUp')}
          disabled={place === 0}
          onClick={() => move(place, -1)}
        >
          <ArrowUp aria-hidden />
        </IconButton>
        <IconButton
          name={name}
          label={t('settings.workspaces.moveDown')}
          disabled={isLast}
          onClick={() => move(place, 1)}
        >
          <ArrowDown aria-hidden />
        </IconButton>
        <IconButton name={name} label={t('settings.workspaces.edit')} onClick={edit}>
          <Pencil aria-hidden />
        </IconButton>
        <OverflowMenu label={t('settings.workspaces.more', { name })}>
          <MenuItem icon={<Pencil aria-hidden />} onSelect={edit}>
            {t('settings.workspaces.edit')}
          </MenuItem>
          <MenuItem
            icon={muted ? <Bell aria-hidden /> : <BellOff aria-hidden />}
            onSelect={() => void updateWorkspace(id, { muted: !muted }, 'settings.workspaces.updateFailed')}
          >
            {t(muted ? 'workspaces.unmute' : 'workspaces.mute')}
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={<Trash2 aria-hidden />} destructive onSelect={() => openWorkspaceRemove(id)}>
            {t('settings.workspaces.remove')}
          </MenuItem>
        </OverflowMenu>
      </div>
    </div>
  );
}

/**
 * The accessible name joins the action and the workspace, since the same buttons repeat on each
 * line and would otherwise sound alike. The tooltip shows the action alone. `rest` comes last and
 * also carries the icon as children, so a caller can override the defaults.
 */
const IconButton = ({ name, label, ...rest }: ButtonProps & { name: string; label: string }) => (
  <Button variant="ghost" size="icon-sm" aria-label={`${label} · ${name}`} title={label} {...rest} />
);
