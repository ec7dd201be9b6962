// Without team access nobody but the owner uses this computer's services.
import type { Lang } from '../../../shared/base/language';
import { teamStatusOff } from '../../../shared/sharing/team-contract';
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';
import { refuseWith } from '../../base/substitutes/unavailable';

const UNAVAILABLE = {
  id: 'Akses Tim belum tersedia di versi aplikasi ini.',
  en: 'Team Access is not available in this version of the app.',
};

const nothing = async () => {};

/**
 * Takes the place of the team service with the same calls, so callers need no check of their own.
 * Actions are refused with the text above in the current language, while questions get the answer
 * of a team that is off.
 */
export function createTeamSubstitute({ lang }: { lang: () => Lang }) {
  const refuse = refuseWith(lang, UNAVAILABLE);
  return markSubstitute({
    status: teamStatusOff,
    onChange: neverCalls,
    setEnabled: refuse,
    // Answers with a result instead of the shared refusal, because callers read `ok` and `reason`
    // from it.
    setMemberPin: async () => ({ ok: false, reason: 'unavailable' }) as const,
    clearMemberPin: refuse,
    open: refuse,
    closePanel() {},
    refresh: nothing,

    // Null stands for no team information at all, unlike a team that is switched off.
    inventoryTeam: () => null,
    onInventoryChange: neverCalls,
    /** Why a member's command is refused. */
    commandGate: () => 'team_disabled' as const,
    memberName: () => null,
    memberPinState: () => 'not_set' as const,
    // The reason agrees with `memberPinState`: no PIN is set, so none can match.
    verifyMemberPin: () => ({ ok: false, reason: 'not_set' }) as const,

    clearLocalData: nothing,
    start() {},
    stop: nothing,
  });
}
