// The channels of one team. A long list draws only the tiles that are in sight: there may be thousands, which change
// several times a second.
import { type KeyboardEvent, memo, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { cn } from '../../../../kit/controls/class-names';
import { resolveFocusTarget, resolveTabStop } from '../../../../logic/keyboard/tile-keys';
import { type SidebarMetrics, tileBox } from '../../../../logic/theme/sidebar-metrics';
import type { TeamItem, TeamMembership, TeamPanel } from '../../../../state/live-resources/team-status-record';
import { type TileTeam, teamHasSeveralPcs } from '../team-words';
import { ChannelTile, type ChannelTileProps } from './channel-tile';
import { TILE_CAPTION } from './tile-caption';
import { useRowsInSight } from './use-rows-in-sight';

/** Such a list is drawn whole. */
const SHORT_LIST = 20;

type ChannelListProps = {
  team: TeamMembership;
  title: string;
  /** What the panel shows of this team. */
  panel: TeamPanel | null;
  metrics: SidebarMetrics;
};

/**
 * Makes a row for each item but a full tile only for some of them. Rows out of sight get a null
 * item and draw a placeholder, so the list keeps its length and order while most updates cost
 * little.
 */
export function ChannelList({ team: { teamId, name, items }, title, panel, metrics }: ChannelListProps) {
  // A key rather than an index, so the focus stays with its channel when items are added, removed
  // or reordered.
  const [focusKey, setFocusKey] = useState<string | null>(null);
  const { inSight, watchRow } = useRowsInSight();
  const hasSeveralPcs = teamHasSeveralPcs({ items });
  // Kept as the same object while its three values are the same. The items change often, and a
  // fresh object each time would make all the memoized rows draw again.
  const team = useMemo(() => ({ teamId, name, hasSeveralPcs }), [teamId, name, hasSeveralPcs]);
  const active = panel && items.find((item) => isShownIn(panel, item));
  const keys = items.map(({ key }) => key);
  const tabStop = resolveTabStop(keys, focusKey, active?.key ?? null);
  // The tab stop is drawn even out of sight, or the Tab key would find no tile to land on. With 20
  // items all are drawn; with 21, just those in sight and the tab stop.
  const isDrawn = (key: string) => items.length <= SHORT_LIST || key === tabStop || inSight.has(key);

  // One handler on the list serves all the tiles, as key events bubble up from them.
  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const list = event.currentTarget;
    const tile = (event.target as HTMLElement).closest<HTMLElement>('[data-team-item]');
    const place = keys.indexOf(tile?.dataset['teamItem'] ?? '');
    // An index below zero means that the event came from no tile of this list. Then, as for a key
    // that moves nothing, the handler returns before preventDefault and the browser acts as usual.
    const next = place < 0 ? null : resolveFocusTarget(event.key, place, keys.length);
    if (next === null) return;
    event.preventDefault();
    flushSync(() => setFocusKey(keys[next]!)); // it may be out of sight, and not drawn yet
    // Counts on the list having exactly one child per item, in the order of the keys. Another
    // element among the rows would send the focus to the wrong tile.
    list.children[next]?.querySelector<HTMLElement>('[data-team-item]')?.focus();
  }

  return (
    <ul
      aria-label={title}
      onKeyDown={onKeyDown}
      className="flex w-full flex-col"
      style={{ gap: metrics.gap, marginTop: metrics.gap }}
    >
      {items.map((item) => (
        <ChannelRow
          key={item.key}
          itemKey={item.key}
          name={item.name}
          caption={captionOf(item, team, metrics)}
          item={isDrawn(item.key) ? item : null}
          team={team}
          isActive={item === active}
          isTabStop={item.key === tabStop}
          metrics={metrics}
          onFocusItem={setFocusKey}
          watchRow={watchRow}
        />
      ))}
    </ul>
  );
}

type ChannelRowProps = Omit<ChannelTileProps, 'item'> & {
  itemKey: string;
  name: string;
  caption: string | null;
  /** Null while it is out of sight. Then its changes need not be drawn. */
  item: TeamItem | null;
  watchRow: (row: HTMLElement | null) => void;
};

/**
 * The memo pays off for rows out of sight: their item is null, so a new unread count changes none
 * of their props. The placeholder takes the same box as a tile, so scrolling does not shift the
 * list, and it keeps the name as transparent text.
 */
const ChannelRow = memo(function ChannelRow({ itemKey, name, caption, item, watchRow, ...tile }: ChannelRowProps) {
  const { metrics, isActive } = tile;
  return (
    <li ref={watchRow} data-row={itemKey} className="relative flex w-full flex-col items-center">
      {item ? (
        <ChannelTile item={item} {...tile} />
      ) : (
        <span className="overflow-hidden text-transparent" style={tileBox(metrics)}>
          {name}
        </span>
      )}
      {caption && (
        <span
          aria-hidden // the tile says it itself
          className={cn(TILE_CAPTION, isActive && 'text-foreground')}
          style={{ maxWidth: metrics.labelWidth }}
        >
          {caption}
        </span>
      )}
    </li>
  );
});

/**
 * With labels on, the caption is the name. Otherwise it is the device name, and only where it
 * tells channels apart: in a team with several computers, a channel gets it and a 'pc' item gets
 * null.
 */
function captionOf({ kind, name, deviceName }: TeamItem, { hasSeveralPcs }: TileTeam, { label }: SidebarMetrics) {
  if (label) return name;
  return hasSeveralPcs && kind !== 'pc' ? deviceName : null;
}

/**
 * The device has to match as well as the account, since the same account may appear on more than
 * one computer.
 */
const isShownIn = (panel: TeamPanel, { deviceId, account }: TeamItem) =>
  account !== '' && panel.deviceId === deviceId && panel.account === account;
