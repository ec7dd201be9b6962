// Whom the owner lets use this computer's services.
import { Users } from 'lucide-react';
import type { SectionScreen } from '../../../../kit/settings-pages/section-screen';
import { useTeamOwnerActive } from '../../../../state/live-resources/team-status';
import { TeamSettingsPage } from './team-settings-page';

/**
 * The ids 'team.enabled' and 'team.members' are also the anchors on the settings page, so a change
 * to one must be made in both places. Text keys are written in full here, while the page's team
 * translator takes them without the leading 'team.'.
 */
export const teamSection: SectionScreen = {
  Icon: Users,
  Page: TeamSettingsPage,
  // Calls a hook, so it must run during render, under the rules of hooks.
  useIsHidden: () => !useTeamOwnerActive(),
  search: [
    {
      id: 'team',
      title: 'team.settings.title',
      description: 'team.settings.description',
      keywords: ['tim', 'team', 'anggota', 'member', 'akses tim', 'team access', 'agen', 'agent', 'admin', 'pin'],
    },
    {
      id: 'team.enabled',
      title: 'team.settings.switchLabel',
      description: 'team.settings.switchBody',
      info: ['team.settings.switchInfo'],
      keywords: ['tim', 'team', 'anggota', 'member', 'akses', 'access', 'dasbor', 'dashboard'],
    },
    {
      id: 'team.members',
      title: 'team.settings.members',
      description: 'team.settings.membersBody',
      keywords: ['pin', 'tampilan langsung', 'live view', 'anggota', 'member', 'peran', 'role'],
    },
  ],
};
