// The pages of the web dashboard that show a team, and how the application asks to be let into them.
import { HUB_NAME_PATTERN } from '../base/identifiers';
import { TEAM_PANEL_TARGET, TEAM_UUID_PATTERN, type TeamPanelView } from './team-contract';

export type TeamOpenRequest = {
  teamId: string;
  view: TeamPanelView;
  deviceId?: string;
  account?: string;
  /** Rather the channel's live view, if the person has only left it for another service. */
  resumes?: boolean;
};
/** The same page as the panel knows it. */
export type TeamPanelTarget = Readonly<{
  teamId: string;
  view: TeamPanelView;
  deviceId: string | null;
  account: string | null;
}>;
export type TeamHandoffBody =
  | { target: 'team'; team_id: string }
  | { target: 'team_inbox' | 'team_live_view'; team_id: string; device_id: string; account: string };

/** Null when what is asked for breaks a rule. */
export function teamHandoffBody(page: TeamOpenRequest | TeamPanelTarget): TeamHandoffBody | null {
  const { teamId, view, deviceId, account } = page;
  if (!Object.hasOwn(TEAM_PANEL_TARGET, view) || !TEAM_UUID_PATTERN.test(teamId)) return null;
  if (view === 'home') {
    return (deviceId ?? account ?? null) === null ? { target: 'team', team_id: teamId } : null;
  }
  if (!TEAM_UUID_PATTERN.test(deviceId ?? '') || !HUB_NAME_PATTERN.test(account ?? '')) return null;
  return { target: TEAM_PANEL_TARGET[view], team_id: teamId, device_id: deviceId!, account: account! };
}

export function teamPanelPath(body: TeamHandoffBody): string {
  const team = encodeURIComponent(body.team_id);
  if (body.target === 'team') return `/?team=${team}`;
  const [device, account] = [body.device_id, body.account].map(encodeURIComponent);
  return body.target === 'team_inbox'
    ? `/devices/${device}?service=${account}&tab=inbox&team=${team}`
    : `/devices/${device}/live?service=${account}&team=${team}`;
}
