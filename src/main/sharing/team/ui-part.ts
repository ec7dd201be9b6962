// What the main window's page asks and hears of team access.
import { requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { TeamService } from './contract';

export const teamUiPart = (team: TeamService): UiPartsOf<'team'> => ({
  team: { requests: requestsFrom('team', team), events: { 'team:changed': team.onChange } },
});
