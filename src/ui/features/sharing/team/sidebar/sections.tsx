// The teams that this person belongs to, below their own services: a section for each.
import { memo } from 'react';
import { cn } from '../../../../kit/controls/class-names';
import { SidebarSeparator } from '../../../../kit/sidebar/sidebar-separator';
import type { SidebarMetrics } from '../../../../logic/theme/sidebar-metrics';
import { useSidebarMetrics } from '../../../../logic/theme/use-sidebar-metrics';
import { teamSidebarStore } from '../../../../state/live-resources/team-sidebar';
import { useTeamMemberships, useTeamPanel } from '../../../../state/live-resources/team-status';
import type { TeamMembership } from '../../../../state/live-resources/team-status-record';
import { useTeamTranslator } from '../team-translator';
import { teamNoteText, teamSectionLabel, teamTitle } from '../team-words';
import { ChannelList } from './channel-list';
import { NoteTile } from './note-tile';
import { SectionHeader } from './section-header';
import { TILE_CAPTION } from './tile-caption';

type TeamSidebarSectionProps = { team: TeamMembership; metrics: SidebarMetrics };

/**
 * Without teams it returns null, so screen readers meet no empty group. The metrics are read once
 * here and passed down, which keeps all sections at the same size.
 */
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

/**
 * Memoized, so a change in one team need not draw the others again, as long as their team objects
 * stay the same.
 */
const TeamSidebarSection = memo(function TeamSidebarSection({ team, metrics }: TeamSidebarSectionProps) {
  const translator = useTeamTranslator();
  const panel = useTeamPanel();
  // The selector gives a boolean, not the list of folded teams. Folding another team leaves this
  // value as it was, so this section has no reason to draw again.
  const isCollapsed = teamSidebarStore(({ collapsed }) => collapsed.includes(team.teamId));
  const title = teamTitle(translator, team);
  // A note does not rule out channels: a team with both shows the note above its list. Folding
  // hides the two together and leaves the header, which then carries the unread total.
  const note = teamNoteText(translator, team);
  // Null unless the panel shows this very team. The header and the list below can then mark what
  // is active without comparing teams themselves: view 'home' marks the header, and a matching
  // device and account mark a tile. A panel of team A therefore marks nothing in team B, even if
  // both list the same account.
  const ofPanel = panel?.teamId === team.teamId ? panel : null;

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
      {team.items.length > 0 && !isCollapsed && (
        <ChannelList team={team} title={title} panel={ofPanel} metrics={metrics} />
      )}
    </section>
  );
});
