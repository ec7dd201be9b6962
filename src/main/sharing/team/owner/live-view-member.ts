// Tells live view which members it may let in, and checks their PINs.
import type { LiveViewMemberPort } from '../../live-view/member-port';
import type { TeamDeps } from '../team-deps';
import type { TeamText } from '../team-texts';
import type { MemberPins } from './member-pins';
import type { TeamOwnerStore } from './owner-store';
import type { Roster } from './roster';

export type LiveViewMemberDeps = Pick<TeamDeps, 'notify' | 'showWindow'> & {
  store: Pick<TeamOwnerStore, 'enabled'>;
  pins: Pick<MemberPins, 'snapshot' | 'check'>;
  roster: Pick<Roster, 'get' | 'has' | 'name'>;
  isAvailable: () => boolean;
  text: TeamText;
};

export function createLiveViewMember(deps: LiveViewMemberDeps): LiveViewMemberPort {
  const { store, pins, roster, text } = deps;
  return {
    gate(id) {
      const isGone = roster.get() !== undefined && !roster.has(id);
      return deps.isAvailable() && store.enabled() && pins.snapshot(id).set && !isGone ? null : 'access_revoked';
    },
    pin: pins.snapshot,
    check: pins.check,
    name: roster.name,
    notePinOutcome(id, outcome) {
      const name = roster.name(id) ?? text('memberFallback');
      deps.notify({
        title: text('memberPinLockedTitle', { name }),
        body: text(outcome === 'wiped' ? 'memberPinWipedBody' : 'memberPinLockedBody', { name }),
        onClick: deps.showWindow,
      });
    },
  };
}
