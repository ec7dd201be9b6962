// The teams that this person belongs to, below their own services: a section for each.
import { type KeyboardEvent, useState } from 'react';
import { cn } from '../../../../kit/controls/class-names';
import { useSidebarMetrics } from '../../../../logic/theme/use-sidebar-metrics';
import { resolveFocusTarget, resolveTabStop } from '../../../../shell/sidebar/service-list';
import { SidebarSeparator } from '../../../../shell/sidebar/sidebar-buttons';
import type { SidebarMetrics } from '../../../../shell/sidebar/tile-look';
import { teamSidebarStore } from '../../../../state/live-resources/team-sidebar';
import { useTeamMemberships, useTeamPanel } from '../../../../state/live-resources/team-status';
import type { TeamMembership } from '../../../../state/live-resources/team-status-record';
import { useTeamTranslator } from '../team-translator';
import { teamNoteText, teamSectionLabel, teamTitle } from '../team-words';
import { ChannelTile } from './channel-tile';
import { NoteTile } from './note-tile';
import { SectionHeader } from './section-header';
import { TILE_CAPTION } from './tile-caption';

export function TeamSidebarSections() {
  const { t } = useTeamTranslator();
  const teams = useTeamMemberships();
  const metrics = useSidebarMetrics();
  if (teams.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div role="group" aria-label={t('sidebar.region')} data-testid="team-sections" className="w-full">
      {teams.map((team) => (
        <TeamSidebarSection key={team.teamId} team={team} metrics={metrics} />
      ))}
    </div>
  );
}

function TeamSidebarSection({ team, metrics }: { team: TeamMembership; metrics: SidebarMetrics }) {
  const translator = useTeamTranslator();
  const panel = useTeamPanel();
  const isCollapsed = teamSidebarStore(({ collapsed }) => collapsed.includes(team.teamId));
  const [focusKey, setFocusKey] = useState<string | null>(null);
  const title = teamTitle(translator, team);
  const note = teamNoteText(translator, team);
  const items = isCollapsed ? [] : team.items;
  const ofPanel = panel?.teamId === team.teamId ? panel : null;
  const active = ofPanel && team.items.find((item) => isShownIn(ofPanel, item));
  const keys = items.map(({ key }) => key);
  const tabStop = resolveTabStop(keys, focusKey, active?.key ?? null);

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const tile = (event.target as HTMLElement).closest<HTMLElement>('[data-team-item]');
    const place = keys.indexOf(tile?.dataset['teamItem'] ?? '');
    const next = place < 0 ? null : resolveFocusTarget(event.key, place, keys.length);
    if (next === null) return;
    event.preventDefault();
    event.currentTarget.querySelectorAll<HTMLElement>('[data-team-item]')[next]?.focus();
  }

  return (
    <section
      aria-label={teamSectionLabel(translator, team)}
      data-team={team.teamId}
      className="flex w-full flex-col items-center"
    >
      <SidebarSeparator />
      <SectionHeader team={team} isCollapsed={isCollapsed} isActive={ofPanel?.view === 'home'} metrics={metrics} />
      {metrics.label && (
        <span aria-hidden className={cn(TILE_CAPTION, 'font-semibold')} style={{ maxWidth: metrics.labelWidth }}>
          {title}
        </span>
      )}
      {note && !isCollapsed && <NoteTile team={team} note={note} metrics={metrics} />}
      {items.length > 0 && (
        <ul
          aria-label={title}
          onKeyDown={onKeyDown}
          className="flex w-full flex-col"
          style={{ gap: metrics.gap, marginTop: metrics.gap }}
        >
          {items.map((item) => (
            <ChannelTile
              key={item.key}
              team={team}
              item={item}
              isActive={item === active}
              isTabStop={item.key === tabStop}
              metrics={metrics}
              onFocusItem={setFocusKey}
            />
          ))}
        </ul>
      )}
    </section>
  );
}

const isShownIn = (
  panel: { deviceId: string | null; account: string | null },
  { deviceId, account }: { deviceId: string; account: string },
) => account !== '' && panel.deviceId === deviceId && panel.account === account;
