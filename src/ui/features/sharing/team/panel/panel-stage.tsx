// What lies behind the team panel: seen until its page is there, and when that fails.
import { CircleAlert, Users } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { EmptyState } from '../../../../kit/settings-widgets/empty-state';
import type { TeamPanel } from '../../../../state/live-resources/team-status-record';
import { openTeam, teamPanelTarget } from '../open-team';
import { useTeamTranslator } from '../team-translator';

/**
 * Fills the space of the panel until its page is ready, with a spinner while it loads and a way to
 * try again when it failed. Trying again asks for the same target that the panel holds, so the
 * same view comes back.
 */
export function TeamPanelStage({ panel }: { panel: TeamPanel }) {
  const { t } = useTeamTranslator();
  if (panel.state === 'ready') return null;
  // Also chooses the role: a failure interrupts a screen reader as an alert, while loading is told
  // politely as a status.
  const hasFailed = panel.state === 'error';
  return (
    <div
      role={hasFailed ? 'alert' : 'status'}
      data-testid="team-panel-stage"
      className="absolute inset-0 grid place-content-center"
    >
      {hasFailed ? (
        <EmptyState
          icon={<CircleAlert aria-hidden />}
          title={t('panel.error')}
          action={<Button onClick={() => void openTeam(teamPanelTarget(panel), 'panel')}>{t('panel.retry')}</Button>}
        />
      ) : (
        <EmptyState icon={<Users aria-hidden />} title={t('panel.loading')} body={<Spinner />} />
      )}
    </div>
  );
}
