// Gives team access a place in the application.
import type { TeamService } from '../../sharing/team/contract';
import { createTeamSubstitute } from '../../sharing/team/substitute';
import { teamUiPart } from '../../sharing/team/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireTeam({ lang }: FeatureDeps): Feature<TeamService, 'team'> {
  const team = createTeamSubstitute({ lang });
  return { service: team, ui: teamUiPart(team), start: team.start, stop: team.stop };
}
