// Stands for a whole team: its menu leads to the dashboard and folds the section.
import { ChevronDown, ChevronRight, LayoutDashboard, RotateCw, Users } from 'lucide-react';
import { cn } from '../../../../kit/controls/class-names';
import { DropdownMenu } from '../../../../kit/controls/dropdown-menu';
import { MenuItem, MenuLabel, MenuSeparator } from '../../../../kit/controls/menu';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { UnreadBadge } from '../../../../kit/icons/unread-badge';
import { EdgeBar } from '../../../../kit/sidebar/edge-bar';
import { isTight, type SidebarMetrics, tileBox } from '../../../../logic/theme/sidebar-metrics';
import { toggleTeamSection } from '../../../../state/live-resources/team-sidebar';
import { refreshTeam } from '../../../../state/live-resources/team-status';
import type { TeamMembership } from '../../../../state/live-resources/team-status-record';
import { openTeam } from '../open-team';
import { useTeamTranslator } from '../team-translator';
import { isTeamOpenable, teamFacts, teamRoleText, teamSectionLabel, teamTitle } from '../team-words';

type SectionHeaderProps = { team: TeamMembership; isCollapsed: boolean; isActive: boolean; metrics: SidebarMetrics };

/**
 * The button only opens the menu; folding, refreshing and the way to the dashboard are entries in
 * it. The fold state and the active mark come from the parent, so toggleTeamSection changes the
 * store and the header follows.
 */
export function SectionHeader({ team, isCollapsed, isActive, metrics }: SectionHeaderProps) {
  const translator = useTeamTranslator();
  const { t } = translator;
  const title = teamTitle(translator, team);
  // Points right when folded and down when open. The menu entry that folds the section uses the
  // same icon.
  const Chevron = isCollapsed ? ChevronRight : ChevronDown;
  // The first whole character, as in the member rows: a team 'budi' shows 'B', and a title without
  // characters shows the question mark.
  const [first = '?'] = title.toUpperCase();
  // Joined into a single string because the tooltip shows them as one line under the title.
  const facts = teamFacts(translator, team).join(' · ');

  // The total of unread messages appears only while the section is folded. When it is open, the
  // tiles carry their own counts, and a total would show the same messages twice. The letter and
  // icons are hidden from screen readers, which get the menu's name and the section's description
  // instead.
  const button = (
    <button
      type="button"
      aria-label={t('sidebar.menu', { name: title })}
      aria-description={teamSectionLabel(translator, team)}
      data-testid="team-header"
      className={cn(
        'relative flex shrink-0 items-center justify-center gap-0.5 border font-semibold text-muted transition-colors duration-150 hover:bg-hover hover:text-foreground',
        isActive ? 'border-accent bg-accent-soft text-accent-text' : 'border-line border-dashed',
      )}
      style={tileBox(metrics)}
    >
      <span aria-hidden className="flex flex-col items-center leading-none">
        <Users className="size-3" />
        <span className="mt-0.5 text-[13px]">{first}</span>
      </span>
      <Chevron aria-hidden className="-mr-1 size-3" />
      {isCollapsed && (
        <UnreadBadge count={team.unreadTotal} isSmall={isTight(metrics)} className="absolute -top-1.5 -right-1.5" />
      )}
    </button>
  );
  // The span gives the tooltip an element of its own around the menu, whose trigger is the button.
  // The dashboard entry is disabled if the team cannot be opened, but refreshing and folding stay
  // possible, so a team in trouble can still be reloaded or put away.
  return (
    <div className="relative flex w-full justify-center">
      {isActive && <EdgeBar item={metrics.item} isOpen />}
      <Tooltip content={{ title, lines: [facts] }} side="right" sideOffset={14}>
        <span className="flex">
          <DropdownMenu trigger={button} side="right" align="start" sideOffset={10} testId="team-menu">
            <MenuLabel>{`${title} · ${teamRoleText(translator, team.role)}`}</MenuLabel>
            <MenuItem
              icon={<LayoutDashboard aria-hidden />}
              disabled={!isTeamOpenable(team)}
              onSelect={() => void openTeam({ teamId: team.teamId, view: 'home' }, 'sidebar')}
            >
              {t('sidebar.openHome')}
            </MenuItem>
            <MenuItem icon={<RotateCw aria-hidden />} onSelect={() => void refreshTeam()}>
              {t('sidebar.refresh')}
            </MenuItem>
            <MenuSeparator />
            <MenuItem icon={<Chevron aria-hidden />} onSelect={() => toggleTeamSection(team.teamId)}>
              {t(isCollapsed ? 'sidebar.expand' : 'sidebar.collapse', { name: title })}
            </MenuItem>
          </DropdownMenu>
        </span>
      </Tooltip>
    </div>
  );
}
