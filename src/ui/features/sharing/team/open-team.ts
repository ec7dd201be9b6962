// Opens a page of a team, and says so when that was refused.
import type { TeamOpenRequest } from '../../../../shared/sharing/team-dashboard';
import { toast } from '../../../logic/toasts/toast-queue';
import { openTeamItem } from '../../../state/live-resources/team-open';
import type { TeamItem, TeamPanel } from '../../../state/live-resources/team-status-record';
import { getTeamTranslator } from './team-translator';

/** `from`: where the person has pressed. */
export async function openTeam(
  request: TeamOpenRequest,
  from: 'sidebar' | 'panel',
  options?: { external?: boolean },
): Promise<void> {
  const result = await openTeamItem(request, options);
  if (result === 'pin' || result.ok) return;
  toast.error(getTeamTranslator().t(`${from}.failed`), undefined, { description: result.detail });
}

export const channelRequest = (
  teamId: string,
  { deviceId, account }: Pick<TeamItem, 'deviceId' | 'account'>,
  view: 'inbox' | 'live_view' = 'inbox',
): TeamOpenRequest => ({ teamId, view, deviceId, account });

/** Opens again what the panel shows. */
export function teamPanelTarget({ teamId, view, deviceId, account }: TeamPanel): TeamOpenRequest {
  const isChannel = view !== 'home' && deviceId && account;
  return isChannel ? channelRequest(teamId, { deviceId, account }, view) : { teamId, view: 'home' };
}
