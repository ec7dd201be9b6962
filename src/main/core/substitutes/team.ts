// Without team access nobody but the owner uses this computer's services.
import type { Lang } from '../../../shared/base/language';
import { teamStatusOff } from '../../../shared/sharing/team-contract';
import { markSubstitute, neverCalls } from './substitute';
import { refuseWith } from './unavailable';

const nothing = async () => {};

export function createTeamSubstitute({ lang }: { lang: () => Lang }) {
  const refuse = refuseWith(lang, 'team');
  return markSubstitute({
    status: teamStatusOff,
    onChange: neverCalls,
    setEnabled: refuse,
    setMemberPin: async () => ({ ok: false, reason: 'unavailable' }) as const,
    clearMemberPin: refuse,
    open: refuse,
    closePanel() {},
    refresh: nothing,

    inventoryTeam: () => null,
    onInventoryChange: neverCalls,
    /** Why a member's command is refused. */
    commandGate: () => 'team_disabled' as const,
    memberName: () => null,
    memberPinState: () => 'not_set' as const,
    verifyMemberPin: () => ({ ok: false, reason: 'not_set' }) as const,

    start() {},
    stop: nothing,
  });
}
