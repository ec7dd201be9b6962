// In the place of a team's channels: why there are none, and what to do about it.
import { type LucideIcon, RotateCw, ShieldCheck, TriangleAlert } from 'lucide-react';
import { cn } from '../../../../kit/controls/class-names';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { type SidebarMetrics, tileBox } from '../../../../logic/theme/sidebar-metrics';
import { refreshTeam } from '../../../../state/live-resources/team-status';
import type { TeamMembership } from '../../../../state/live-resources/team-status-record';
import { openAccountPortal } from '../../../online/account/account-actions';
import { useTeamTranslator } from '../team-translator';

/**
 * The text is limited to these two keys, so a new action must add its own here before it can be
 * used below.
 */
type Action = { Icon: LucideIcon; text: 'sidebar.reload' | 'sidebar.setupMfa'; run: () => unknown };

/**
 * Lists just the blocks that a click can do something about. Any other reason has no entry, and
 * NoteTile then shows the note without an action.
 */
const ACTIONS: Partial<Record<NonNullable<TeamMembership['blocked']>, Action>> = {
  error: { Icon: RotateCw, text: 'sidebar.reload', run: refreshTeam },
  mfa_required: { Icon: ShieldCheck, text: 'sidebar.setupMfa', run: () => openAccountPortal('security') },
};

type NoteTileProps = { team: TeamMembership; note: string; metrics: SidebarMetrics };

/**
 * Serves both a blocked team and one that has only a note. The same label goes to the tooltip and
 * to screen readers. Without an action the button stays focusable, so the note can be read, and a
 * click does nothing.
 */
export function NoteTile({ team: { blocked, stream }, note, metrics }: NoteTileProps) {
  const { t } = useTeamTranslator();
  const action = blocked ? ACTIONS[blocked] : undefined;
  // The action follows the note as a second sentence, so the label also says what a click will do.
  const label = action ? `${note}. ${t(action.text)}` : note;
  // The action's own icon comes first, then a warning for a block without one, then the arrow. A
  // team that is not blocked and is still connecting thus shows a turning arrow.
  const Icon = action?.Icon ?? (blocked ? TriangleAlert : RotateCw);
  const isTurning = stream === 'connecting' || stream === 'reconnecting';
  return (
    <Tooltip content={label} side="right" sideOffset={14}>
      <button
        type="button"
        aria-label={label}
        aria-disabled={action ? undefined : true}
        data-testid="team-note"
        onClick={() => void action?.run()}
        className={cn(
          'flex shrink-0 items-center justify-center',
          blocked ? 'text-warning' : 'text-subtle',
          action && 'transition-colors hover:bg-hover',
        )}
        style={{ ...tileBox(metrics), marginTop: metrics.gap }}
      >
        <Icon aria-hidden className={cn('size-4', isTurning && 'animate-spin')} />
      </button>
    </Tooltip>
  );
}
