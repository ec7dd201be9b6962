// A channel that a team shares, or a computer that shares none at the moment.
import {
  CircleOff,
  CloudOff,
  Download,
  ExternalLink,
  Inbox,
  Lock,
  type LucideIcon,
  Monitor,
  MonitorPlay,
  Users,
  UserX,
} from 'lucide-react';
import { memo } from 'react';
import type { TeamItemStatus } from '../../../../../shared/sharing/team-contract';
import { cn } from '../../../../kit/controls/class-names';
import { ContextMenuArea } from '../../../../kit/controls/context-menu-area';
import { MenuItem, MenuLabel, MenuSeparator } from '../../../../kit/controls/menu';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { ServiceIcon } from '../../../../kit/icons/service-icon';
import { UnreadBadge } from '../../../../kit/icons/unread-badge';
import { EdgeBar } from '../../../../kit/sidebar/edge-bar';
import { isTight, type SidebarMetrics, tileBox } from '../../../../logic/theme/sidebar-metrics';
import type { TeamItem } from '../../../../state/live-resources/team-status-record';
import { channelRequest, openTeam } from '../open-team';
import { useTeamTranslator } from '../team-translator';
import { type TileTeam, teamItemLabel, teamItemPlace, teamItemStatusText, teamTitle } from '../team-words';

/**
 * Partial on purpose: TilePicture falls back to CircleOff for a status that is not listed.
 * 'available' needs no entry, as no status mark is drawn for it.
 */
const STATUS_ICONS: Partial<Record<TeamItemStatus, LucideIcon>> = {
  pc_offline: CloudOff,
  pc_update: Download,
  pc_team_off: UserX,
  pc_web_off: Lock,
};

export type ChannelTileProps = {
  team: TileTeam;
  item: TeamItem;
  isActive: boolean;
  /** Only one tile of the section can be reached with the Tab key. */
  isTabStop: boolean;
  metrics: SidebarMetrics;
  onFocusItem: (key: string) => void;
};

/**
 * Shape and outline only. Each mark adds its own size, corner and colour.
 */
const MARK = 'absolute flex items-center justify-center rounded-full outline-2 outline-frame';

/**
 * Memoized, so it relies on its props keeping their identity. ChannelList passes a memoized team
 * and a state setter, which React keeps the same between renders.
 */
export const ChannelTile = memo(function ChannelTile(props: ChannelTileProps) {
  const { team, item, isActive, isTabStop, metrics, onFocusItem } = props;
  const translator = useTeamTranslator();
  const isAvailable = item.status === 'available';
  // A part with nothing to say is null here and is filtered out below, so the tooltip has no blank
  // lines.
  const lines = [
    teamTitle(translator, team),
    teamItemPlace(translator, team, item),
    teamItemStatusText(translator, item),
  ];

  // Uses aria-disabled instead of disabled, so an unavailable tile can still take the focus and
  // show in its tooltip what is wrong. The browser therefore still sends its clicks, and
  // item.openInbox decides whether one opens anything. Taking the focus reports the key, which
  // makes this tile the list's tab stop.
  const tile = (
    <Tooltip content={{ title: item.name, lines: lines.filter((line) => line !== null) }} side="right" sideOffset={14}>
      <button
        type="button"
        aria-label={teamItemLabel(translator, team, item)}
        aria-current={isActive ? 'page' : undefined}
        aria-disabled={isAvailable ? undefined : true}
        tabIndex={isTabStop ? 0 : -1}
        data-team-item={item.key}
        data-status={item.status}
        onFocus={() => onFocusItem(item.key)}
        onClick={() =>
          item.openInbox && void openTeam({ ...channelRequest(team.teamId, item), resumes: true }, 'sidebar')
        }
        className={cn(
          'relative isolate flex shrink-0 items-center justify-center border bg-surface shadow-low transition-[background-color,border-color,scale] duration-150',
          isActive ? 'border-accent bg-linear-to-b from-accent-soft to-accent-soft' : 'border-line',
          isAvailable && !isActive && 'hover:border-line-strong hover:bg-surface-hover active:scale-96',
        )}
        style={tileBox(metrics)}
      >
        <TilePicture item={item} metrics={metrics} />
      </button>
    </Tooltip>
  );
  // The context menu is there only for an available item; other tiles are drawn without it. The
  // edge bar is a sibling of the button, so it is placed against the row, which is positioned
  // relative.
  return (
    <>
      {isActive && <EdgeBar item={metrics.item} isOpen />}
      {isAvailable ? (
        <ContextMenuArea content={<ChannelMenu team={team} item={item} />} testId="team-item-menu">
          <div>{tile}</div>
        </ContextMenuArea>
      ) : (
        tile
      )}
    </>
  );
});

/**
 * Each corner has one meaning, so the marks never overlap: unread count at the top right, status
 * at the bottom left, and the team sign at the bottom right. An offline computer, for example,
 * shows a CloudOff at the left and the team sign at the right.
 */
function TilePicture({ item, metrics }: Pick<ChannelTileProps, 'item' | 'metrics'>) {
  const isAvailable = item.status === 'available';
  // Looked up for each status, but drawn only if the item is not available.
  const StatusIcon = STATUS_ICONS[item.status] ?? CircleOff;
  // Follows the same test as the unread badge, so that badge and marks shrink together on a tight
  // sidebar.
  const markSize = isTight(metrics) ? 'size-3' : 'size-3.5';
  return (
    <>
      {item.kind === 'pc' ? (
        <Monitor
          aria-hidden
          className="text-muted"
          style={{ width: metrics.glyph * 0.8, height: metrics.glyph * 0.8 }}
        />
      ) : (
        <ServiceIcon
          type={item.service}
          name={item.name}
          size={metrics.glyph}
          className={cn(!isAvailable && 'opacity-45 grayscale')}
        />
      )}
      <UnreadBadge count={item.badge} isSmall={isTight(metrics)} className="absolute -top-1.5 -right-1.5" />
      {!isAvailable && (
        <span
          data-marker={item.status}
          className={cn(MARK, markSize, '-bottom-[3px] -left-[3px] bg-[#475569] text-white')}
        >
          <StatusIcon aria-hidden strokeWidth={2.8} className="size-[62%]" />
        </span>
      )}
      <span className={cn(MARK, markSize, '-right-[3px] -bottom-[3px] bg-accent-fill text-white')}>
        <Users aria-hidden strokeWidth={2.8} className="size-[62%]" />
      </span>
    </>
  );
}

/**
 * Live view is left out where the item does not offer it, while the two inbox entries stay and are
 * disabled, so their places in the menu do not change.
 */
function ChannelMenu({ team, item }: Pick<ChannelTileProps, 'team' | 'item'>) {
  const { t } = useTeamTranslator();
  // Shared by the first and the last entry, which differ only in the external option. Unlike a
  // click on the tile, neither asks for resumes.
  const inbox = channelRequest(team.teamId, item);
  return (
    <>
      <MenuLabel>{item.name}</MenuLabel>
      <MenuItem
        icon={<Inbox aria-hidden />}
        disabled={!item.openInbox}
        onSelect={() => void openTeam(inbox, 'sidebar')}
      >
        {t('sidebar.openInbox')}
      </MenuItem>
      {item.liveView && (
        <MenuItem
          icon={<MonitorPlay aria-hidden />}
          onSelect={() => void openTeam(channelRequest(team.teamId, item, 'live_view'), 'sidebar')}
        >
          {t('sidebar.liveView')}
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem
        icon={<ExternalLink aria-hidden />}
        disabled={!item.openInbox}
        onSelect={() => void openTeam(inbox, 'sidebar', { external: true })}
      >
        {t('panel.openBrowser')}
      </MenuItem>
    </>
  );
}
