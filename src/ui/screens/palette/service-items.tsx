// Every service, whatever workspace is open, and the way into each workspace.
import { Check, Layers, LayoutGrid, Plus } from 'lucide-react';
import type { ServiceInstance } from '../../../shared/services/service';
import { cn } from '../../kit/controls/class-names';
import { KeyCaps } from '../../kit/controls/key-caps';
import { CountPill } from '../../kit/icons/count-pill';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { StatusBadge } from '../../kit/icons/status-badge';
import { WorkspaceAvatar } from '../../kit/icons/workspace-avatar';
import { activateService } from '../../logic/actions/services';
import { activateWorkspace } from '../../logic/actions/workspaces';
import { openWorkspaceEditor } from '../../logic/dialogs/dialog-store';
import { indexedShortcutKeys } from '../../logic/keyboard/key-labels';
import { displayServiceState } from '../../logic/model/display-service-state';
import { serviceTypeName } from '../../logic/model/names';
import { serviceStatusKey, serviceStatusLabel } from '../../logic/model/service-status';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { selectActiveWorkspaceId, selectWorkspaceServices } from '../../state/store/selectors';
import { bilingualTexts, commandItem, type PaletteContext, type PaletteItem, WORD_END } from './palette-item';

/** The keys open the first nine of a list. */
const WITH_KEYS = 9;

/**
 * The right end of a service's line: workspace and status, then the badge of the active service,
 * the unread count and the keys. A service without a runtime entry has no display state, and the
 * workspace name is left out when no workspace matches.
 */
function ServiceDetails({ service, context }: { service: ServiceInstance; context: PaletteContext }) {
  const { app, translator } = context;
  const runtime = app.states[service.id];
  const state = runtime && displayServiceState(service, runtime, app);
  const status = serviceStatusKey(service, state);
  const workspace = app.workspaces.find(({ id }) => id === service.workspaceId);
  // Zero when the service is disabled, when its badge is switched off, or when there is no state
  // to count from.
  const unread = service.showBadge && service.enabled ? (state?.unread ?? 0) : 0;
  // Looks for the very same object, so this finds a place only while the selector hands out the
  // objects of the service list itself. A service that is not among them gets -1 and therefore no
  // keys. Places start at 0 and keys at 1: place 0 shows key 1, place 8 shows key 9, place 9 shows
  // none.
  const place = selectWorkspaceServices(app).indexOf(service);
  return (
    <>
      <span className={cn('truncate', status === 'error' && 'text-danger')}>
        {[workspace?.name, serviceStatusLabel(translator, status, state)].filter(Boolean).join(' · ')}
      </span>
      {WORD_END}
      {app.activeId === service.id && <StatusBadge tone="accent">{translator.t('palette.activeBadge')}</StatusBadge>}
      {WORD_END}
      <CountPill count={unread} isMuted={service.muted} className="h-[18px] min-w-[18px] px-1 text-[10.5px]" />
      {WORD_END}
      {place >= 0 && place < WITH_KEYS && (
        <KeyCaps keys={indexedShortcutKeys('switch-service', place + 1, app.appInfo.platform)} />
      )}
    </>
  );
}

/**
 * Keeps the store's order, which ranking also keeps among equal scores. The prefix in each value
 * keeps services apart from workspaces, even if their ids were the same.
 */
export const serviceItems = (context: PaletteContext): PaletteItem[] =>
  context.app.services.map((service) => {
    const { id, type, name, iconDataUrl, workspaceId } = service;
    const { app, translator } = context;
    // The catalog may not know the type. The name lookup then gets undefined along with the bare
    // type. Type and workspace name are keywords too, so typing a workspace's name also brings up
    // the services in it.
    const entry = app.catalog.find((known) => known.id === type);
    const workspace = app.workspaces.find((known) => known.id === workspaceId);
    return {
      group: 'services',
      value: `service:${id}`,
      label: name,
      keywords: [type, serviceTypeName(translator, entry, type), ...(workspace ? [workspace.name] : [])],
      icon: <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={24} />,
      right: <ServiceDetails service={service} context={context} />,
      onSelect: () => void activateService(id),
    };
  });

export const CheckMark = () => <Check aria-hidden className="size-4 text-accent-text" />;

/**
 * Builds the fixed commands first and decides only at the end which of them are listed, because
 * two of them depend on there being a workspace at all.
 */
export function workspaceItems(context: PaletteContext): PaletteItem[] {
  const { app, translator } = context;
  // Null means that no single workspace is open, which is the state that the "all services"
  // command leads to.
  const activeId = selectActiveWorkspaceId(app);
  const hasWorkspaces = app.workspaces.length > 0;

  const all = commandItem('workspaces', context, {
    value: 'workspace:all',
    key: 'allServices',
    icon: <LayoutGrid />,
    words: ['workspace', 'all', 'semua'],
    onSelect: () => void activateWorkspace(null),
  });
  const manage = commandItem('workspaces', context, {
    value: 'workspace:manage',
    key: 'manageWorkspaces',
    icon: <Layers />,
    words: ['workspace'],
    opensDialog: true,
    onSelect: () => openSettingsAt('workspaces'),
  });
  const create = commandItem('workspaces', context, {
    value: 'workspace:new',
    key: 'createWorkspace',
    icon: <Plus />,
    words: ['workspace'],
    opensDialog: true,
    onSelect: () => openWorkspaceEditor(),
  });

  // Keys follow the place in the store's list of workspaces, not the place among search results,
  // so a filtered line still shows the keys that it has in the full list. The tenth workspace and
  // those after it show none.
  const switches = app.workspaces.map(
    (workspace, place): PaletteItem => ({
      group: 'workspaces',
      value: `workspace:${workspace.id}`,
      label: translator.t('palette.actions.switchWorkspace', { name: workspace.name }),
      keywords: [workspace.name, 'workspace', ...bilingualTexts('palette.groups.workspaces')],
      icon: <WorkspaceAvatar workspace={workspace} size={22} />,
      right: (
        <>
          {workspace.id === activeId && <CheckMark />}
          {place < WITH_KEYS && (
            <KeyCaps keys={indexedShortcutKeys('switch-workspace', place + 1, app.appInfo.platform)} />
          )}
        </>
      ),
      onSelect: () => void activateWorkspace(workspace.id),
    }),
  );

  // With no workspaces only the command to create one is left. The check mark is added to the
  // first command here, since the shared helper fills that side only with shortcut keys. While a
  // workspace is open the value is false, which React renders as nothing.
  return [
    ...(hasWorkspaces ? [{ ...all, right: activeId === null && <CheckMark /> }] : []),
    ...switches,
    create,
    ...(hasWorkspaces ? [manage] : []),
  ];
}
