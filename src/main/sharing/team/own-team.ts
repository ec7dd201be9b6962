// The account's own team: who its members are, the PINs that they have for live view on this computer, and who has sent
// which message. It is loaded once there is a team, or a PIN is left of one.
import { createLiveViewMember } from './owner/live-view-member';
import { createMemberPins } from './owner/member-pins';
import { createNewMemberPin } from './owner/new-member-pin';
import type { TeamOwnerStore } from './owner/owner-store';
import { createRoster } from './owner/roster';
import { createSentByPort } from './sent-by/sent-by-port';
import { createSentJournal } from './sent-by/sent-journal';
import type { TeamDeps } from './team-deps';
import type { TeamText } from './team-texts';

export type OwnTeamParts = {
  store: TeamOwnerStore;
  text: TeamText;
  accountId: () => string | null;
  isAvailable: () => boolean;
  /** A PIN was set, cleared, locked or wiped. */
  onPinsChange: () => void;
};
export type OwnTeam = ReturnType<typeof createOwnTeam>;

const wholeSeconds = (atMs: number) => new Date(atMs).toISOString().replace(/\.\d+Z$/, 'Z');

export function createOwnTeam(deps: TeamDeps, { store, text, accountId, isAvailable, onPinsChange }: OwnTeamParts) {
  const { userData, secrets, notify, showWindow, now, timers, log } = deps;
  const pins = createMemberPins({ store, now, onChange: onPinsChange });
  const roster = createRoster({ store, notify, showWindow, text, log });
  const journal = createSentJournal({ folder: userData, secrets, now, timers, log: log.child('sent') });

  return Object.freeze({
    /** Answers how many PINs went with members who have left. */
    applyRoster: roster.apply,
    forgetRoster: roster.forget,
    isMember: roster.has,
    hasLeft: roster.hasLeft,
    memberName: roster.name,
    status() {
      const held = roster.get();
      return {
        serverEnabled: held?.enabled === true,
        members: roster.members().map((member) => {
          const { lockedUntil } = pins.snapshot(member.id);
          const pin = pins.pinState(member.id);
          const pinLockedUntil = pin === 'locked' && lockedUntil !== null ? new Date(lockedUntil).toISOString() : null;
          return { ...member, pin, pinLockedUntil };
        }),
        rosterVersion: held?.version ?? null,
      };
    },

    setMemberPin: createNewMemberPin({
      pins,
      isAvailable,
      isMember: roster.has,
      ownerPin: deps.ownerPin,
      now,
      log,
    }),
    clearMemberPin: pins.clear,
    /** As the hub is told of them. */
    pinLocks: () =>
      pins
        .activeLocks()
        .sort((one, other) => (one.id < other.id ? -1 : 1))
        .map(({ id, until }) => ({ id, until: wholeSeconds(until) })),
    nextLockEnd: pins.nextExpiry,

    sentBy: createSentByPort({
      journal,
      ownerId: accountId,
      hasMembers: () => store.isReadable() && roster.members().length > 0,
      hasTeam: () => Boolean(roster.get()),
    }),
    liveViewMember: createLiveViewMember({ store, pins, roster, isAvailable, notify, showWindow, text }),

    clearJournal: journal.clear,
    flush: journal.flush,
  });
}
