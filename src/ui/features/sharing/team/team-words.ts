// How teams and what they share are called, in the sidebar, the panel and for screen readers.
import type { TeamMemberRole } from '../../../../shared/sharing/team-contract';
import type { TeamItem, TeamMembership, TeamPanel } from '../../../state/live-resources/team-status-record';
import type { TeamTranslator } from './team-translator';

export const teamTitle = ({ t }: TeamTranslator, { name }: Pick<TeamMembership, 'name'>) =>
  name.trim() ? t('sidebar.title', { name: name.trim() }) : t('sidebar.titleFallback');

export const teamRoleText = ({ t }: TeamTranslator, role: TeamMemberRole) =>
  t(role === 'admin' ? 'sidebar.role.admin' : 'sidebar.role.agent');

export const teamHasSeveralPcs = ({ items }: Pick<TeamMembership, 'items'>) =>
  new Set(items.map(({ deviceId }) => deviceId)).size > 1;

export const teamItemStatusText = ({ t, tp }: TeamTranslator, { status, badge }: TeamItem) =>
  status === 'available' && badge > 0 ? tp('sidebar.unread', badge) : t(`sidebar.status.${status}`);

/** What a tile says of its team. It stays the same while only the team's channels change. */
export type TileTeam = Pick<TeamMembership, 'teamId' | 'name'> & { hasSeveralPcs: boolean };

/** Only where it tells one computer's channels from another's. */
export const teamItemPlace = (
  { t }: TeamTranslator,
  { hasSeveralPcs }: Pick<TileTeam, 'hasSeveralPcs'>,
  { kind, deviceName }: TeamItem,
) => (kind !== 'pc' && deviceName && hasSeveralPcs ? t('sidebar.onPc', { pc: deviceName }) : null);

export const teamItemLabel = (translator: TeamTranslator, team: TileTeam, item: TeamItem) =>
  [
    translator.t('sidebar.itemLabel', { service: item.name, team: teamTitle(translator, team) }),
    teamItemPlace(translator, team, item),
    teamItemStatusText(translator, item),
  ]
    .filter(Boolean)
    .join(', ');

/** What stands in the place of channels, or above none. */
export function teamNoteText({ t }: TeamTranslator, { blocked, items, stream }: TeamMembership): string | null {
  // A seat that is not paid for is a suspension to the person who has it.
  if (blocked) return t(`sidebar.block.${blocked === 'seat_inactive' ? 'suspended' : blocked}`);
  if (items.length > 0) return null;
  return t(stream === 'connecting' || stream === 'reconnecting' ? `sidebar.${stream}` : 'sidebar.empty');
}

/** The role, what is unread, and the note. */
export const teamFacts = (translator: TeamTranslator, team: TeamMembership) => [
  teamRoleText(translator, team.role),
  ...(team.unreadTotal > 0 ? [translator.tp('sidebar.unread', team.unreadTotal)] : []),
  ...[teamNoteText(translator, team) ?? []].flat(),
];

export function teamSectionLabel(translator: TeamTranslator, team: TeamMembership) {
  const [role, ...facts] = teamFacts(translator, team);
  return [translator.t('sidebar.sectionLabel', { name: teamTitle(translator, team), role: role! }), ...facts].join(
    ', ',
  );
}

export const isTeamOpenable = ({ blocked, memberStatus }: TeamMembership) => !blocked && memberStatus === 'active';

export function findTeamItem(panel: TeamPanel, teams: readonly TeamMembership[]): TeamItem | undefined {
  const { teamId, deviceId, account } = panel;
  if (!deviceId || !account) return undefined;
  return teams
    .find((team) => team.teamId === teamId)
    ?.items.find((item) => item.deviceId === deviceId && item.account === account);
}

/** The whole heading of the panel's bar. */
export function teamPanelTitle(translator: TeamTranslator, panel: TeamPanel, teams: readonly TeamMembership[]) {
  const team = teams.find(({ teamId }) => teamId === panel.teamId);
  const item = findTeamItem(panel, teams);
  const isHome = panel.view === 'home';
  return [
    teamTitle(translator, team ?? { name: '' }),
    isHome ? translator.t('panel.home') : item?.name,
    !isHome && item?.deviceName,
  ]
    .filter(Boolean)
    .join(' · ');
}
