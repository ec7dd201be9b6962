// Greets somebody who has no services of their own, but belongs to a team.
import { Users } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { useTeamMemberships } from '../../../state/live-resources/team-status';
import type { TeamMembership } from '../../../state/live-resources/team-status-record';
import { openTeam } from './open-team';
import { useTeamTranslator } from './team-translator';
import { isTeamOpenable, teamRoleText, teamTitle } from './team-words';

const CARD = 'rounded-lg border border-line bg-surface p-5 shadow-low';

export function TeamWelcome({ onAddOwn }: { onAddOwn: () => void }) {
  const { t } = useTeamTranslator();
  const teams = useTeamMemberships();
  return (
    <div data-testid="team-welcome" className="mx-auto flex w-full max-w-[640px] flex-col gap-6 px-6 py-12">
      <div className="flex flex-col items-center gap-2 text-center">
        <span className="mb-1 flex size-13 items-center justify-center rounded-xl border border-line bg-raised text-accent-text shadow-low">
          <Users aria-hidden className="size-6" />
        </span>
        <h2 className="font-semibold text-title">{t('welcome.title')}</h2>
        <p className="text-balance text-body-sm text-muted">{t('welcome.body')}</p>
      </div>
      <section className={CARD}>
        <h3 className="font-semibold text-body-sm">{t('welcome.teams')}</h3>
        <ul className="mt-1 -mb-2 divide-y divide-line">
          {teams.map((team) => (
            <TeamRow key={team.teamId} team={team} />
          ))}
        </ul>
      </section>
      <section className={`${CARD} flex flex-wrap items-center gap-4`}>
        <div className="min-w-0 flex-1 basis-60">
          <h3 className="font-semibold text-body-sm">{t('welcome.ownTitle')}</h3>
          <p className="text-caption text-muted">{t('welcome.ownBody')}</p>
        </div>
        <Button onClick={onAddOwn}>{t('welcome.addOwn')}</Button>
      </section>
    </div>
  );
}

function TeamRow({ team }: { team: TeamMembership }) {
  const translator = useTeamTranslator();
  const { t, tp } = translator;
  const title = teamTitle(translator, team);
  const openable = team.items.filter(({ status }) => status === 'available').length;
  const channels = openable > 0 ? tp('welcome.channels', openable) : t('welcome.none');
  return (
    <li className="flex items-center gap-3 py-3">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium text-body-sm">{title}</p>
        <p className="text-caption text-muted">{`${teamRoleText(translator, team.role)} · ${channels}`}</p>
      </div>
      <Button
        size="sm"
        aria-label={t('welcome.openTeam', { team: title })}
        disabled={!isTeamOpenable(team)}
        onClick={() => void openTeam({ teamId: team.teamId, view: 'home' }, 'panel')}
      >
        {t('welcome.openTeamLabel')}
      </Button>
    </li>
  );
}
